/**
 * Parses the host's HTML. The page's policy keeps its scripts and handlers from running and its pictures from being
 * fetched, but not a frame with a page of its own (`srcdoc`), which could repeat the nonce, nor a refresh or a hint to
 * connect somewhere: such elements are left out.
 */
export const parseHostHtml = (html: string) => {
  const template = document.createElement('template')
  template.innerHTML = html
  for (const element of template.content.querySelectorAll('iframe, link, meta')) element.remove()
  return template.content
}
