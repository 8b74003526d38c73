/** The slides of a document on the page: what stands between its rules. Elements are moved whole and keep their source. */
import { element, emptyParagraph } from './caret'

type Target = Node | null | undefined

/** On an empty slide: the index of the next one, which may be past the last. */
export function slideIndexAtNode(root: Element, target: Target): number {
  if (!liesIn(root, target)) return 0
  const all = stretches(root)
  const at = all.findIndex(
    ({ run, rule }) => rule?.contains(target) || run.some(each => each.contains(target)),
  )
  return all.slice(0, Math.max(at, 0)).filter(({ run }) => run.some(hasContent)).length
}

/** `position` is -1 when the target lies in no slide. */
export function slideRunsAt(
  root: Element,
  target: Target,
): { runs: Element[][]; position: number } | undefined {
  if (!liesIn(root, target)) return
  const runs = stretches(root)
    .map(({ run }) => run)
    .filter(run => run.some(hasContent))
  return { runs, position: runs.findIndex(run => run.some(each => each.contains(target))) }
}

export function moveSlideAtNode(root: Element, target: Target, dir: -1 | 1): boolean {
  const slide = slideAt(root, target)
  const other = slide?.beside(dir)
  if (!slide || !other) return false
  const [earlier, later] = dir < 0 ? [other, slide.run] : [slide.run, other]
  const afterLater = later.at(-1)!.nextSibling
  earlier[0]!.before(...later)
  for (const each of earlier) root.insertBefore(each, afterLater)
  return true
}

/** This and the next two give the element where the caret belongs. */
export function duplicateSlideAtNode(root: Element, target: Target): Element | undefined {
  const run = slideAt(root, target)?.run ?? []
  const copies = run.map(each => each.cloneNode(true) as Element)
  run.at(-1)?.after(newRule(), ...copies)
  return copies[0]
}

export function newSlideAfterNode(root: Element, target: Target): Element | undefined {
  const last = slideAt(root, target)?.run.at(-1)
  const paragraph = last && emptyParagraph()
  if (paragraph) last.after(newRule(), paragraph)
  return paragraph
}

/** The only slide stays: there has to be one to write in. */
export function deleteSlideAtNode(root: Element, target: Target): Element | undefined {
  const slide = slideAt(root, target)
  const landing = slide?.beside(1)?.[0] ?? slide?.beside(-1)?.at(-1)
  if (!slide || !landing) return
  const rule = [slide.run[0]!.previousElementSibling, slide.run.at(-1)!.nextElementSibling].find(each =>
    each?.matches('hr'),
  )
  for (const each of [...slide.run, rule]) each?.remove()
  return landing
}

function slideAt(root: Element, target: Target) {
  const { runs = [], position = -1 } = slideRunsAt(root, target) ?? {}
  const run = runs[position]
  return run && { run, beside: (dir: number) => runs[position + dir] }
}

/** Each with the rule that ends it. Front matter belongs to none. */
function stretches(root: Element): { run: Element[]; rule?: Element }[] {
  const all: ReturnType<typeof stretches> = [{ run: [] }]
  for (const child of root.children) {
    if (child.localName === 'hr') {
      all.at(-1)!.rule = child
      all.push({ run: [] })
    } else if (!child.hasAttribute('data-md-frontmatter')) all.at(-1)!.run.push(child)
  }
  return all
}

const liesIn = (root: Element, target: Target): target is Node =>
  Boolean(target && target !== root && root.contains(target))

const hasContent = (block: Element) =>
  Boolean(block.textContent.trim() || block.querySelector('img, svg, canvas, iframe, table, hr'))

function newRule(): Element {
  const rule = Object.assign(element('hr'), { contentEditable: 'false' })
  rule.dataset.mdHr = ''
  return rule
}
