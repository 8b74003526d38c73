import { getText } from '../roundTrip/inlineMarkdown'
import { checkBoxOf, isList, openingOf } from '../roundTrip/listMarkdown'
import {
  caretToEnd,
  caretToStart,
  element,
  emptyParagraph,
  isAtEnd,
  isAtStart,
  keepingCaret,
  placeCaret,
  rangeAfter,
  settleLine,
} from './caret'

/** `line` is where its words go. */
export function newListItem(isTask: boolean): { item: HTMLElement; line: HTMLElement } {
  const line = element(isTask ? 'span' : 'li', element('br'))
  if (!isTask) return { item: line, line }
  line.prepend(' ')
  const box = Object.assign(element('input'), { type: 'checkbox', contentEditable: 'false' })
  box.dataset.mdTask = ''
  const item = element('li', box, line)
  item.dataset.mdTaskItem = ''
  return { item, line }
}

const isEmptyItem = (item: Element): boolean => !getText(item)

export const caretAtItemStart = (item: Element, caret: Range): boolean => isAtStart(caret, item)

/** Enter. An empty item moves out by a level, and at the top out of the list. */
export function breakListItem(item: HTMLElement, caret: Range): void {
  if (!isEmptyItem(item)) splitListItem(item, caret)
  else if (outdentListItem(item)) return
  else if (nestedLists(item).length) liftListItem(item)
  else exitListItem(item)
}

function splitListItem(item: HTMLElement, caret: Range): void {
  const next = newListItem(Boolean(checkBoxOf(item)))
  if (caretAtItemStart(item, caret)) {
    item.before(next.item)
    return
  }
  next.item.append(...nestedLists(item))
  if (!isAtEnd(caret, item)) {
    next.line.querySelector('br')!.replaceWith(rangeAfter(caret, item).extractContents())
    settleLine(item)
    settleLine(next.line)
  }
  item.after(next.item)
  caretToStart(next.item)
}

export function makeItemTask(item: HTMLElement): void {
  const task = newListItem(true).item
  task.append(...nestedLists(item))
  item.replaceWith(task)
  caretToStart(task)
}

/** Items will begin like their new neighbours, with next numbers. */
export function placeItemsElsewhere(items: Iterable<HTMLElement>): HTMLElement[] {
  return Array.from(items, item => {
    item.dataset.mdDepth = 'elsewhere'
    return item
  })
}

/** Inserts items from elsewhere. They replace an empty `item`. */
export function insertListItems(item: HTMLElement, caret: Range, items: HTMLElement[]): void {
  placeItemsElsewhere(items)
  if (caretAtItemStart(item, caret) && !isEmptyItem(item)) item.before(...items)
  else item.after(...items)
  if (isEmptyItem(item) && nestedLists(item).length === 0) item.remove()
  caretToEnd(items.at(-1)!)
}

export function exitListItem(item: Element): void {
  const paragraph = emptyParagraph()
  item.parentElement!.after(paragraph)
  removeItem(item)
  placeCaret(paragraph, 0)
}

/** An item of a top-level list becomes a paragraph where it stands, with the rest of the list below it. */
export function liftListItem(item: HTMLElement): void {
  const list = item.parentElement!
  const below = [...nestedLists(item), ...listOfFollowers(item)]
  checkBoxOf(item)?.remove()
  const paragraph = element('p', ...Array.from(item.childNodes).filter(node => !isList(node)))
  settleLine(paragraph)
  list.after(paragraph, ...below)
  removeItem(item)
  placeCaret(paragraph, 0)
}

export function indentListItem(item: HTMLElement): boolean {
  const above = item.previousElementSibling
  if (!above?.matches('li')) return false
  const list = nestedLists(above).at(-1) ?? above.appendChild(listLike(item.parentElement!))
  keepingCaret(() => list.append(item))
  return true
}

/** Items below stay at their depth, and so become nested in it. */
export function outdentListItem(item: HTMLElement): boolean {
  const list = item.parentElement!
  const parent = list.parentElement
  if (!parent?.matches('li')) return false
  keepingCaret(() => {
    item.append(...listOfFollowers(item))
    parent.after(item)
    if (!list.querySelector('li')) list.remove()
  })
  return true
}

const nestedLists = (item: Element) => Array.from(item.children).filter(isList)

function listLike(list: Element): HTMLElement {
  const like = document.createElement(list.localName)
  like.toggleAttribute('data-md-tasks', list.hasAttribute('data-md-tasks'))
  return like
}

/** Moves the items below `item` into a list of their own. Empty when `item` is the last. */
function listOfFollowers(item: Element): HTMLElement[] {
  const list = listLike(item.parentElement!)
  while (item.nextSibling) list.append(item.nextSibling)
  const number = /\d+/.exec(
    (list.firstElementChild && openingOf(list.firstElementChild as HTMLElement)) ?? '',
  )
  if (number) list.setAttribute('start', number[0])
  return list.firstChild ? [list] : []
}

function removeItem(item: Element): void {
  const list = item.parentElement!
  item.remove()
  if (!list.querySelector('li')) list.remove()
}
