/*
 * Parses the whole workbook, then shows only the first row of its first sheet as plain text.
 */
import { read } from '@e965/xlsx'

const show = async () => {
  const response = await fetch('/document/content')
  const { SheetNames, Sheets } = read(await response.arrayBuffer(), { dense: true })
  const [first = []] = Sheets[SheetNames[0]]['!data'] ?? []
  document.body.textContent = first.map(cell => cell?.w).join(' ')
  document.title = 'office-ready'
}
show()
