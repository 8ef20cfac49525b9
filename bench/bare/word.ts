/*
 * Renders the fetched DOCX into the body, then reports office-ready.
 */
import { renderAsync } from 'docx-preview'

const show = async () => {
  const response = await fetch('/document/content')
  await renderAsync(await response.arrayBuffer(), document.body)
  document.title = 'office-ready'
}
show()
