// The package around a document.

import { type OfficePackage, openOfficePackage } from '../../codecs/packages/office-package'
import { isPackage } from '../input-kind'
import type { Kits } from './kits'
import { parseXml, type XmlElement } from './xml'

export interface Parts extends OfficePackage {
  /** The document itself. */
  main: string
  /** The XML of the first part that another one names by this type. */
  related(name: string, type: string): { name: string; xml: XmlElement } | undefined
}

/** No part that a phone can show is larger unpacked. */
export const largestPart = 128 * 1024 * 1024

/**
 * Opens a package without unpacking anything yet, or the single XML file that Word 2003 wrote in its place. Throws when it
 * is damaged or holds no document.
 */
export const openParts = (file: Uint8Array, kits: Kits): Parts => {
  const parts = openOfficePackage(isPackage(file) ? file : kits.convertWordMlToDocx(file), parseXml)
  const usual = 'word/document.xml'
  const main = parts.findRelated('', 'officeDocument') ?? (parts.has(usual) ? usual : undefined)
  if (!main) throw new Error('The package holds no document.')
  return {
    ...parts,
    main,
    related(name, type) {
      const target = parts.findRelated(name, type)
      const xml = target === undefined ? undefined : parts.xml(target)
      return xml && { name: target!, xml }
    },
  }
}
