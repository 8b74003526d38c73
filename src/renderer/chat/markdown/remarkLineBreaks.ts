import type { Nodes, PhrasingContent } from 'mdast'

/**
 * In a chat a new line is meant as one, where markdown would run the lines together. Agents also write `<br>` where
 * markdown has no line break, as in a table's cell. Other markup stays text: agents also write `Vec<String>` and
 * `<your-key>`.
 */
export const remarkLineBreaks = () => breakLines

function breakLines(node: Nodes): void {
  if (!('children' in node)) return
  const parent: { children: Nodes[] } = node
  parent.children = parent.children.flatMap((child, index, all): Nodes[] => {
    if (isBreakTag(child)) return [{ type: 'break' }]
    if (child.type === 'html') {
      const following = all.slice(index + 1).map(next => ('value' in next ? next.value : ''))
      return markupAsText(child.value, following.join(''), !HOLDS_PARAGRAPHS.has(node.type))
    }
    if (child.type === 'text')
      return linesOf(isBreakTag(all[index - 1]) ? child.value.trimStart() : child.value)
    breakLines(child)
    return [child]
  })
}

/** What holds paragraphs. Everything else holds text directly. */
const HOLDS_PARAGRAPHS = new Set(['root', 'blockquote', 'listItem', 'footnoteDefinition'])

/** Tags without which the words say the same, as in `<kbd>Ctrl</kbd>`. Not so `Option<U>`. */
const NEEDLESS = /<\/?(b|code|em|i|kbd|mark|small|strong|sub|sup|u)>/g
const COMMENT = /<!--.*?(?:-->|$)/gs

/** The tags of a text that folds up. Within a line they are words, as in "<type>: <summary>". */
const FOLD = /(?:\s*<(?:\/?(?:details(?: open)?|summary)|br\s*\/?)>)+\s*/g

function markupAsText(markup: string, following: string, isInline: boolean): Nodes[] {
  const words = markup.replace(NEEDLESS, (tag, name: string, at: number) => {
    const after = (markup + following).slice(at + tag.length)
    // "Replace row <i> of <n>".
    if (tag === `<${name}>` && !after.includes(`</${name}>`)) return tag
    // `10<sup>6</sup>` isn't 106, but `1<sup>st</sup>` is 1st.
    return tag === '<sup>' && !/^(?:st|nd|rd|th|\[)/.test(after) ? '^' : ''
  })
  const text = (isInline ? words : words.replace(FOLD, '\n')).replace(COMMENT, '').trim()
  if (!text) return []
  const children = linesOf(text) as PhrasingContent[]
  return isInline ? children : [{ type: 'paragraph', children }]
}

const isBreakTag = (node?: Nodes) => node?.type === 'html' && /^<br\s*\/?>$/i.test(node.value)

const linesOf = (text: string): Nodes[] =>
  text
    .split(/\r?\n/)
    .flatMap((value): Nodes[] => [{ type: 'break' }, { type: 'text', value }])
    .slice(1)
