import { requestDocument } from '../src/shell/host/document-request'
import { provideOfficeFonts } from '../src/shell/host/office-fonts'

dispatchEvent(new Event('viewer-page-start'))

const start = async () => {
  const request = requestDocument()
  const viewer = import('../src/shell/host/show-document')
  provideOfficeFonts(request.name) // The page would only wait for the viewer's scripts now.
  await (await viewer).showDocument(request)
}

start().catch(error => {
  console.error(error)
  document.title = 'office-error'
})
