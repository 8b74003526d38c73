/** The pieces that the editor's HTML is written with. */

/** A carriage return is escaped because the HTML parser would make a line feed of it. */
const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '\r': '&#13;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
}
const CHARACTERS = Object.fromEntries(Object.entries(ENTITIES).map(([plain, entity]) => [entity, plain]))

export const escapeHtml = (text: string): string => text.replace(/[&\r<>"]/g, plain => ENTITIES[plain]!)

/** What a page's `textContent` will be for our inline HTML. */
export const inlineHtmlToText = (html: string): string =>
  html.replace(/<[^>]*>/g, '').replace(/&(?:amp|#13|lt|gt|quot);/g, entity => CHARACTERS[entity]!)

/** True stands for an empty value; false and undefined leave the attribute out. */
export type Attributes = Record<string, string | number | boolean | undefined>

/** Without content it is a void element. The values are escaped here, the content is HTML already. */
export function tag(name: string, attributes: Attributes, content?: string): string {
  let html = `<${name}`
  for (const key in attributes) {
    const value = attributes[key]
    if (value !== undefined && value !== false)
      html += ` ${key}="${value === true ? '' : escapeHtml(String(value))}"`
  }
  return content === undefined ? `${html}>` : `${html}>${content}</${name}>`
}

/** An empty element has no line for the caret to stand in. */
export const orBreak = (html: string): string => html || '<br>'

export const ATOMIC = { contenteditable: 'false' }
export const EDITABLE = { contenteditable: 'true' }
