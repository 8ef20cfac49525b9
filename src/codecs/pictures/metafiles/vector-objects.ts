// The object table of a metafile: pens, brushes and fonts under the numbers by which records select them.

import { PptError } from '../../binary/errors'
import { DEFAULT_PEN, type DrawingObject, type MetafileContext } from './vector-context'

/** Numbers from here on name objects that every metafile has. */
const STOCK_OBJECT_BASE = 2 ** 31

const STOCK_OBJECT: readonly DrawingObject[] = [
  { brush: { color: '#ffffff' } },
  { brush: { color: '#c0c0c0' } },
  { brush: { color: '#808080' } },
  { brush: { color: '#404040' } },
  { brush: { color: '#000000' } },
  { brush: { color: 'none', none: true } },
  { pen: { color: '#ffffff', width: 1 } },
  { pen: DEFAULT_PEN },
  { pen: { color: 'none', width: 1, none: true } },
]

/** Takes the lowest free slot, as WMF numbers its objects. Throws when none is left. */
export const ensureObjectSlot = ({ objectSlots }: MetafileContext) => {
  const slot = objectSlots.indexOf(0)
  if (slot < 0) throw new PptError('METAFILE_OBJECT_LIMIT', 'Metafile creates more objects than its header declares')
  objectSlots[slot] = 1
  return slot
}

/** Puts an object into a slot, over whatever it held. Throws for a slot outside the table. */
export const setObject = ({ objects, objectSlots }: MetafileContext, index: number, object: DrawingObject) => {
  if (index >= objectSlots.length) {
    throw new PptError('METAFILE_OBJECT_HANDLE', 'Metafile object handle exceeds its declared table')
  }
  objectSlots[index] = 1
  objects[index] = object
}

/** Empties a slot. The pen, brush or font that was selected from it stays selected. */
export const deleteObject = ({ objects, objectSlots }: MetafileContext, index: number) => {
  if (index >= objectSlots.length) return
  objectSlots[index] = 0
  objects[index] = undefined
}

/** Draws with a stock object or the object in a slot from here on; an empty slot changes nothing. */
export const selectObject = ({ objects, state }: MetafileContext, index: number) => {
  Object.assign(state, index >= STOCK_OBJECT_BASE ? STOCK_OBJECT[index - STOCK_OBJECT_BASE] : objects[index])
}
