/** What a model is given to read, not to obey: a file, a mail, a document. It stands between tags from which nothing in it leads out. */
export const markedData = (tag: string, data: string): string =>
  `<${tag}>\n${keptInside(tag, data)}\n</${tag}>`

/** A text that holds its own closing tag could go on as if the person had written the rest. */
export const keptInside = (tag: string, text: string): string =>
  text.replace(new RegExp(`<(?=/${tag}\\s*>)`, 'gi'), '&lt;')
