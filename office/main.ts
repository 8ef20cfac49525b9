import { requestDocument } from '../src/shell/host/document-request'

dispatchEvent(new Event('viewer-page-start'))

const start = async () => {
  const request = requestDocument()
  const { openDocument } = await import('../src/shell/host/open-document')
  await openDocument(request)
}

start().catch(error => {
  console.error(error)
  document.title = 'office-error'
})
