import { drawAsPng } from './picture-data'

export const stampTypes = ['image/png', 'image/jpeg', 'image/webp', 'image/gif', 'image/svg+xml']
const largestFile = 10 * 1024 * 1024

const readDataUrl = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error ?? new Error('Failed to read print stamp image'))
    reader.readAsDataURL(file)
  })

/** The picture of a stamp as data that paper shows: drawings become pixels. Rejects what is no picture or too large. */
export const readStampImage = async (file: File, page: Document) => {
  const type = file.type.toLowerCase()
  if (![...stampTypes, 'image/jpg'].includes(type) || file.size > largestFile) {
    throw new Error('Unsupported print stamp image')
  }
  const address = await readDataUrl(file)
  if (!/^data:image\//i.test(address)) throw new Error('Invalid print stamp image')
  return type === 'image/svg+xml' ? drawAsPng(address, page) : address
}
