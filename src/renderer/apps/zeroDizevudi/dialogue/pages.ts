const PAGE_LENGTH = 320
const SHORTEST_PIECE = 40
const AFTER_SENTENCE = /(?<=[.!?…]["”’)]?[ \t]+)(?![ \t])/

/** Pages end with a sentence if that fits on one page. */
export function splitDialoguePages(text: string, pageLength = PAGE_LENGTH): string[] {
  const pages: string[] = []
  let page = ''
  for (const sentence of text.split(AFTER_SENTENCE)) {
    if ((page + sentence).trim().length <= pageLength) {
      page += sentence
      continue
    }
    if (page.trim()) pages.push(page.trim())
    page = sentence
    while (page.trim().length > pageLength) {
      const space = page.lastIndexOf(' ', pageLength)
      const cut = space > SHORTEST_PIECE ? space : pageLength
      pages.push(page.slice(0, cut).trim())
      page = page.slice(cut).trimStart()
    }
  }
  return page.trim() || pages.length === 0 ? [...pages, page.trim()] : pages
}
