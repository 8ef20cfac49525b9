// Frames stand still in a hidden web view, and the host may hide it until the document is ready: hence the timer.

const patience = 250

const waitForFrames = (count: number, view: Window) =>
  new Promise<void>(resolve => {
    if (typeof view.requestAnimationFrame !== 'function') return void view.setTimeout(resolve, 0)
    const finish = () => {
      view.cancelAnimationFrame(frame)
      view.clearTimeout(timer)
      resolve()
    }
    const next = () => {
      if (--count) frame = view.requestAnimationFrame(next)
      else finish()
    }
    let frame = view.requestAnimationFrame(next)
    const timer = view.setTimeout(finish, patience)
  })

/** Resolves in the next frame, after 250 ms at the latest. */
export const waitForFrame = (view: Window = window) => waitForFrames(1, view)

/** Resolves once what stands in the page now has been painted, after 250 ms at the latest. */
export const waitForPaint = (view: Window = window) => waitForFrames(2, view)

/** Resolves after what waits on the page has had a turn. Unlike timers, this is quick in hidden pages too. */
export const giveTurn = () =>
  new Promise<void>(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(undefined)
  })

/** Milliseconds of work that nobody notices. */
const shortWork = 40

/** For work in steps: called after each, it lets the page go on once the work would be noticed. Resolves to whether it did. */
export const createTurns = () => {
  let start = performance.now()
  return async () => {
    if (performance.now() - start < shortWork) return false
    await giveTurn()
    start = performance.now()
    return true
  }
}

/** What `convert` makes of each item, one after the other. Long lists let the page go on in between. */
export const mapInTurns = async <Item, Result>(
  items: readonly Item[],
  convert: (item: Item, index: number) => Result,
): Promise<Result[]> => {
  const results: Result[] = []
  const takeTurn = createTurns()
  for (const [index, item] of items.entries()) {
    results.push(convert(item, index))
    await takeTurn()
  }
  return results
}
