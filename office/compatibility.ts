// The page's first script, and a classic one: it must run wherever the modules might not.
import '../src/compatibility'

const fail = () => {
  document.title = 'office-error'
}

// Until the start-up runs, a script that can't be loaded or run is the only sign that nothing will come of this page.
addEventListener('error', fail, true)
addEventListener('viewer-page-start', () => removeEventListener('error', fail, true), { once: true })
