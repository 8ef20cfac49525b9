// What a page of a PDF may cost. Small files can ask for endless drawings and texts: the kit's worker hands both over piece
// by piece, so they end where there would be too much. The worker stands still when nobody takes the next piece.

import { createTimeLimit } from '../../../viewer'
import type { PDFDocumentProxy } from './kit'
import { limitPageDrawing, longestSilence } from './limited-drawing'

/** Pages that a view can hold; each has its element from the beginning. */
const mostPages = 10_000

/** Operators of one page. They take 150 megabytes, and the finest maps have fewer. */
const mostOperators = 500_000

/** Pieces of text of one page. Each becomes an element that the web view has to lay out. */
const mostTexts = 20_000

/** Copies of one tile that may overlap, in each direction. Steps far below a pixel would ask for billions. */
const mostOverlaps = 30

interface Operators {
  argsArray: (unknown[] | null)[]
}

/** A pattern as the kit hands it over: its name, colour, operators, matrix, box and steps. */
type Tiles = ['TilingPattern', unknown, Operators, unknown, number[], number, number]

const isTiles = (values: unknown): values is Tiles => Array.isArray(values) && values[0] === 'TilingPattern'

/** Tiles may hold further ones, and many may hold the same. */
const widenTiles = ({ argsArray }: Operators, known = new Set<Operators>()) => {
  for (const values of argsArray) {
    if (!isTiles(values)) continue
    const [, , tile, , [left = 0, top = 0, right = 0, bottom = 0], stepX, stepY] = values
    values[5] = Math.max(Math.abs(stepX), (right - left) / mostOverlaps)
    values[6] = Math.max(Math.abs(stepY), (bottom - top) / mostOverlaps)
    if (known.has(tile)) continue
    known.add(tile)
    widenTiles(tile, known)
  }
}

/** In points. Of a smaller page no picture remains when it is shown small. */
const smallestSide = 10

/** How many times longer than wide a page may be; the rest of it is cut. */
const longestShape = 500

/** The area of a page that is shown, from its top left corner. */
const limitArea = ([left = 0, bottom = 0, right = 0, top = 0]: number[]) => {
  const width = Math.max(right - left, smallestSide)
  const height = Math.max(top - bottom, smallestSide)
  return [left, top - Math.min(height, width * longestShape), left + Math.min(width, height * longestShape), top]
}

interface StreamLimit<Piece> {
  most: number
  /** What a piece counts; it may be changed on the way. */
  take(piece: Piece): number
  /** Ends the stream where it has to be cut. */
  cut(controller: ReadableStreamDefaultController<Piece>): void
  /** The next piece doesn't come. */
  onSilence(): void
}

/** The next piece, or undefined when it doesn't come. */
const readInTime = <Piece>(reader: ReadableStreamDefaultReader<Piece>) =>
  new Promise<ReadableStreamReadResult<Piece> | undefined>((resolve, reject) => {
    const limit = createTimeLimit(() => resolve(undefined), longestSilence)
    reader.read().then(resolve, reject).finally(limit.end)
  })

/** The same stream up to its limit. Nothing more is asked of the worker then. */
const limitStream = <Piece>(stream: ReadableStream<Piece>, { most, take, cut, onSilence }: StreamLimit<Piece>) => {
  const reader = stream.getReader()
  let left = most
  return new ReadableStream<Piece>(
    {
      async pull(controller) {
        const next = await readInTime(reader)
        if (!next) {
          cut(controller)
          return onSilence()
        }
        if (next.done) return controller.close()
        left -= take(next.value)
        controller.enqueue(next.value)
        if (left < 0) cut(controller)
      },
      cancel: reason => reader.cancel(reason),
    },
    { highWaterMark: 0 },
  )
}

const drawing: Omit<StreamLimit<Operators>, 'onSilence'> = {
  most: mostOperators,
  take(operators) {
    widenTiles(operators)
    return operators.argsArray.length
  },
  // The kit draws what it has when the rest fails.
  cut: controller => controller.error(new Error('The page holds more than can be drawn.')),
}
const text: Omit<StreamLimit<{ items: unknown[] }>, 'onSilence'> = {
  most: mostTexts,
  take: ({ items }) => items.length,
  cut: controller => controller.close(),
}
/** By the names under which the kit asks its worker for them. */
const limits = new Map<string, Omit<StreamLimit<never>, 'onSilence'>>([
  ['GetOperatorList', drawing],
  ['GetTextContent', text],
])

const requestOf = (action: string, pageIndex: number) => `${action} ${pageIndex}`

interface KitDocument {
  _transport: {
    messageHandler: {
      sendWithStream(action: string, data: { pageIndex: number }, ...more: unknown[]): ReadableStream<never>
    }
  }
}

interface KitPage {
  _pageInfo: { view: number[] }
}

export interface PageWatch {
  /** What the worker never came back from. It is not asked for again. */
  lost: Set<string>
  /** Of a page not everything is drawn. */
  onCut(page: number): void
  /** The worker was lost in a page, and is of no use any more. */
  onLost(): void
}

/** Keeps every page of a document within its limits. Answers how many pages are left out. */
export const limitPages = (document: PDFDocumentProxy, { lost, onCut, onLost }: PageWatch) => {
  const pages = document.numPages
  Object.defineProperty(document, 'numPages', { value: Math.min(pages, mostPages) })
  const lose = (request: string) => {
    lost.add(request)
    onLost()
  }
  const getPage = document.getPage.bind(document)
  document.getPage = async number => {
    const page = await getPage(number)
    const info = (page as unknown as KitPage)._pageInfo
    info.view = limitArea(info.view)
    limitPageDrawing(page, {
      onCut: () => onCut(number),
      onSilence: () => lose(requestOf('GetOperatorList', number - 1)),
    })
    return page
  }
  const { messageHandler } = (document as unknown as KitDocument)._transport
  const send = messageHandler.sendWithStream.bind(messageHandler)
  messageHandler.sendWithStream = (action, data, ...more) => {
    const limit = limits.get(action)
    if (!limit) return send(action, data, ...more)
    const request = requestOf(action, data.pageIndex)
    if (lost.has(request)) return new ReadableStream({ start: limit.cut })
    return limitStream(send(action, data, ...more), {
      ...limit,
      cut(controller) {
        limit.cut(controller)
        if (limit === drawing) onCut(data.pageIndex + 1)
      },
      onSilence: () => lose(request),
    })
  }
  return pages - document.numPages
}
