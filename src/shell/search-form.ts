/*
 * Builds search forms whose text outlives them. `text` and `isWriting` are held in the closure and
 * fill the field of each new form; typing, submitting and clearing all update them through
 * `write`. `showQuery` changes only that stored text, so a form that is already built doesn't show
 * it. The count and the state of the step buttons come from the `SearchState` passed to
 * `createForm`, and the searching itself is left to the caller's actions.
 */
import type { Translator } from '../locales'
import type { SearchState } from '../viewer'
import { addPart } from './elements'
import { createControl, iconButton } from './toolbar-control'
import { setToolbarKey } from './toolbar-focus'

interface SearchActions {
  search(query: string): unknown
  clearSearch(): unknown
  previousSearchResult(): unknown
  nextSearchResult(): unknown
}

/** The toolbar's search box. It keeps what the reader writes, however often its form is drawn. */
export const createSearchBox = (page: Document, actions: SearchActions) => {
  let text = ''
  /** The reader has written since the last search. */
  let isWriting = false
  const write = (value: string, writing: boolean) => {
    text = value
    isWriting = writing
  }

  return {
    /** Shows the query of a search, unless the reader is writing the next one already. */
    showQuery(query: string) {
      if (!isWriting) text = query
    },
    clear: () => write('', false),
    createForm(t: Translator, state: SearchState | undefined, disabled: boolean) {
      // Without a search state the defaults give a count of 0/0, and the step buttons are disabled
      // because `total` is below 1.
      const { total = 0, currentIndex = -1, query = '' } = state ?? {}
      const form = page.createElement('form')
      form.className = 'paxel-web-toolbar-group paxel-web-search'
      form.setAttribute('role', 'search')
      form.setAttribute('aria-label', t('toolbar.search'))
      addPart(form, 'toolbar-group')

      const field = page.createElement('input')
      field.type = 'search'
      field.value = text
      field.disabled = disabled
      field.placeholder = field.title = t('toolbar.searchPlaceholder')
      field.setAttribute('aria-label', field.title)
      addPart(field, 'input')
      setToolbarKey(field, 'search-input')

      // The click handler is empty because the button submits the form: a click and Enter in the
      // field then both end in the `submit` listener below.
      const submit = createControl(page, { key: 'search-submit', title: t('toolbar.search'), disabled }, () => {})
      submit.type = 'submit'
      const step = { className: iconButton, disabled: disabled || total < 1 }
      const previous = { ...step, key: 'search-previous', text: '<', title: t('toolbar.searchPrevious') }
      const next = { ...step, key: 'search-next', text: '>', title: t('toolbar.searchNext') }
      // Either a written text or the query of the last search enables it. A reader who has emptied
      // the field by hand can thus still clear the search that is showing.
      const clear = createControl(
        page,
        {
          key: 'search-clear',
          text: 'x',
          className: iconButton,
          title: t('toolbar.searchClear'),
          disabled: disabled || !(text || query),
        },
        () => {
          // Resetting comes before the action: with `isWriting` false, a `showQuery` that follows
          // from the clearing is not held back.
          write('', false)
          return actions.clearSearch()
        },
      )
      const count = page.createElement('span')
      count.className = 'paxel-web-search-count'
      count.setAttribute('aria-live', 'polite')
      // `currentIndex` counts from zero and is -1 when no match is current. Of 5 matches, index 0
      // reads 1/5 and index -1 reads 0/5; without matches it reads 0/0.
      count.textContent = `${total > 0 ? currentIndex + 1 : 0}/${total}`
      addPart(count, 'toolbar-status')

      form.append(
        field,
        submit,
        createControl(page, previous, actions.previousSearchResult),
        createControl(page, next, actions.nextSearchResult),
        clear,
        count,
      )
      form.addEventListener('input', () => {
        // Typing enables the clear button at once, without waiting for the form to be drawn again.
        // Emptying the field doesn't disable it here, as an earlier query may still be there to
        // clear.
        write(field.value, true)
        if (text) clear.disabled = false
      })
      field.addEventListener('keydown', event => {
        // During composition Escape belongs to the input method, which uses it to drop the
        // unfinished word. With nothing to clear, the key keeps its usual effect. Otherwise it
        // goes through the clear button's own click, so both ways do the same.
        if (event.key !== 'Escape' || event.isComposing || clear.disabled) return
        event.preventDefault()
        clear.click()
      })
      form.addEventListener('submit', event => {
        event.preventDefault()
        // From here on `showQuery` may replace the text again. Only the query is trimmed, not the
        // stored text: "  tax " searches for "tax", and a field of nothing but spaces clears the
        // search.
        write(field.value, false)
        const wanted = text.trim()
        if (wanted) actions.search(wanted)
        else actions.clearSearch()
      })
      return form
    },
  }
}
