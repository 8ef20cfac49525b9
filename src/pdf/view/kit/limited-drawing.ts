// The kit draws on the page's thread, in turns of some milliseconds. A single operator may stand for millions of others,
// though: patterns and glyphs are drawings themselves, and may hold further ones. What takes too long is left out.

import { createTimeLimit } from '../../../viewer'
import { OPS, type PDFPageProxy } from './kit'
import { watchMeshes } from './limited-mesh'

/** What one operator may take, in milliseconds, if it repeats itself. A large picture takes its time on an old phone. */
const longestOperator = 1000
const mostRepeats = 1000

/** What a page may take to draw, in milliseconds of work. Then it stays as it is. */
const longestDrawing = 40_000

/** How long the worker may be silent about a page, in seconds. */
export const longestSilence = 30

/** A drawing that runs, as far as the kit lets it be seen. */
interface KitDrawing {
  operatorList: { fnArray: number[]; argsArray: unknown[]; lastChunk: boolean }
  /** The next operator to draw. */
  operatorListIdx: number
  cancelled: boolean
  gfx: {
    ctx: CanvasRenderingContext2D
    canvasFactory: CanvasFactory
    stateStack: unknown[]
    restore(): void
  }
  /** Asked before every operator; the kit has it for its debugger. */
  stepper?: { nextBreakPoint: null; shouldSkip(index: number): boolean; updateOperatorList(): void }
  /** Draws for one turn. */
  _nextBound(): Promise<void>
}

interface CanvasFactory {
  create(width: number, height: number): { context: CanvasRenderingContext2D }
}

interface KitPage {
  _intentStates: Map<string, { renderTasks?: Set<KitDrawing> }>
}

class TooLongError extends Error {}

/** What is being drawn, and when the operator that it has come to must be done. */
let drawn: KitDrawing | undefined
let deadline = Number.POSITIVE_INFINITY
let repeats = 0

const checkTime = () => {
  if (performance.now() > deadline) throw new TooLongError('A part of the page takes too long to draw.')
}

/** How many states are saved on each canvas that is watched. */
const savedStates = new WeakMap<CanvasRenderingContext2D, number>()

/** Whatever repeats itself on a canvas saves its state or draws a picture each time. */
const watchCanvas = (context: CanvasRenderingContext2D) => {
  if (savedStates.has(context)) return
  savedStates.set(context, 0)
  const { save, restore, drawImage } = context
  const countRepeat = () => {
    if (++repeats > mostRepeats) checkTime()
  }
  const count = (change: number) => savedStates.set(context, savedStates.get(context)! + change)
  context.save = () => {
    countRepeat()
    count(1)
    save.call(context)
  }
  context.restore = () => {
    count(-1)
    restore.call(context)
  }
  context.drawImage = (...picture: unknown[]) => {
    countRepeat()
    drawImage.apply(context, picture as Parameters<typeof drawImage>)
  }
}

const watchedFactories = new WeakSet<CanvasFactory>()

const watchFactory = (factory: CanvasFactory) => {
  if (watchedFactories.has(factory)) return
  watchedFactories.add(factory)
  const create = factory.create.bind(factory)
  factory.create = (width, height) => {
    const made = create(width, height)
    watchCanvas(made.context)
    return made
  }
}

interface DrawingWatch {
  /** Something was left out. */
  onCut(): void
  /** A picture or font that the drawing waits for doesn't come from the worker. */
  onSilence(): void
}

const limitDrawing = (drawing: KitDrawing, { onCut, onSilence }: DrawingWatch) => {
  const drawTurn = drawing._nextBound
  let spent = 0
  let silence: ReturnType<typeof createTimeLimit> | undefined
  /** The operator that is being drawn, and the states that were saved before it. */
  let current = { index: 0, context: undefined as CanvasRenderingContext2D | undefined, kitStates: 0, states: 0 }

  const leaveOut = () => {
    const { gfx } = drawing
    const { context, kitStates, states, index } = current
    while (gfx.stateStack.length > kitStates) gfx.restore()
    while (context && savedStates.get(context)! > states) context.restore()
    drawing.operatorListIdx = index + 1
  }
  const endHere = () => {
    const { operatorList, operatorListIdx } = drawing
    drawing.operatorList = {
      fnArray: operatorList.fnArray.slice(0, operatorListIdx),
      argsArray: operatorList.argsArray.slice(0, operatorListIdx),
      lastChunk: true,
    }
  }

  drawing.stepper = {
    nextBreakPoint: null,
    updateOperatorList() {},
    shouldSkip(index) {
      const { ctx, stateStack } = drawing.gfx
      watchCanvas(ctx)
      current = { index, context: ctx, kitStates: stateStack.length, states: savedStates.get(ctx)! }
      deadline = performance.now() + longestOperator
      repeats = 0
      return false
    },
  }
  const isWaiting = () => drawing.operatorList.fnArray[drawing.operatorListIdx] === OPS.dependency
  drawing._nextBound = async () => {
    silence?.end()
    watchFactory(drawing.gfx.canvasFactory)
    if (spent > longestDrawing) {
      endHere()
      onCut()
    }
    const start = performance.now()
    // It draws at once, and only its outcome is a promise.
    drawn = drawing
    const turn = drawTurn()
    drawn = undefined
    deadline = Number.POSITIVE_INFINITY
    spent += performance.now() - start
    try {
      await turn
      if (isWaiting()) silence = createTimeLimit(() => drawing.cancelled || onSilence(), longestSilence)
    } catch (error) {
      if (!(error instanceof TooLongError)) throw error
      leaveOut()
      onCut()
      await drawing._nextBound()
    }
  }
}

const limitedPages = new WeakSet<PDFPageProxy>()

/** Keeps every drawing of a page within its limits. */
export const limitPageDrawing = (page: PDFPageProxy, watch: DrawingWatch) => {
  if (limitedPages.has(page)) return
  limitedPages.add(page)
  watchMeshes(page.objs, checkTime, () => drawn)
  watchMeshes(page.commonObjs, checkTime, () => drawn)
  const render = page.render.bind(page)
  const limited = new WeakSet<KitDrawing>()
  page.render = request => {
    const task = render(request)
    for (const { renderTasks = [] } of (page as unknown as KitPage)._intentStates.values()) {
      for (const drawing of renderTasks) {
        if (limited.has(drawing) || !drawing._nextBound) continue
        limited.add(drawing)
        limitDrawing(drawing, watch)
      }
    }
    return task
  }
}
