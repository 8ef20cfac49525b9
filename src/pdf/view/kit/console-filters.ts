// The kit reports to the console what is no fault of anyone's. These filters keep just that out, while they are held.

type Method = 'error' | 'warn'
type Write = (...values: unknown[]) => void

interface Filter {
  own: Write
  filtering: Write
  holders: number
  restoring?: number
}

/** The kit still writes a little after the work that it tells of has ended. */
const restoreDelay = 1500

const createConsoleFilter = (method: Method, isNoise: (values: unknown[]) => boolean) => {
  const filters = new WeakMap<object, Filter>()
  return (view: Window) => {
    const { console } = view as unknown as { console: Console }
    let filter = filters.get(console)
    if (!filter || console[method] !== filter.filtering) {
      const own: Write = console[method]
      const filtering: Write = (...values) => {
        if (!isNoise(values)) own.apply(console, values)
      }
      filter = { own, filtering, holders: 0 }
      filters.set(console, filter)
      console[method] = filtering
    }
    const held = filter
    held.holders++
    view.clearTimeout(held.restoring)
    let released = false
    return () => {
      if (released) return
      released = true
      if (--held.holders) return
      held.restoring = view.setTimeout(() => {
        if (console[method] === held.filtering) console[method] = held.own
        if (filters.get(console) === held) filters.delete(console)
      }, restoreDelay)
    }
  }
}

const teardownContext = /^(?:Unable to get page for page view|renderView:|Unable to get page \d+ to initialize viewer)$/
const systemFontWarning =
  /^(?:Warning:\s*)?Cannot load system font: .+installing it could help to improve PDF rendering\.$/

const messageOf = (value: unknown) => String((value as { message?: unknown } | null | undefined)?.message ?? value)

/** Keeps out what pages complain of when their document is taken away. Answers the release. */
export const filterPdfTeardownErrors = createConsoleFilter('error', ([context, error]) => {
  if (typeof context !== 'string' || !teardownContext.test(context)) return false
  const message = messageOf(error)
  return message === 'Transport destroyed' || (context === 'renderView:' && message === 'pdfPage is not loaded')
})

/** Keeps out the advice to install fonts, which a reader can't follow. Answers the release. */
export const filterSystemFontWarnings = createConsoleFilter(
  'warn',
  ([text]) => typeof text === 'string' && systemFontWarning.test(text),
)
