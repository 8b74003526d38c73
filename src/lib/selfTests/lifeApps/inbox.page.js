/** Expects a mailbox with at least three messages, of which a search for "Lunch" finds one: "Lunch Thursday?". */
import { allPainted, press, pressKey, shownText, textOf } from '../frame/screen.page.js'
import { all, need, one, sleep, typeInto } from '../frame/steps.page.js'
import { soon } from './openApp.page.js'

const REACTION_MS = 3000
/** The time for undoing an archive, plus that of its request. */
const COMMIT_MS = 6800

export async function tryInbox() {
  need(await soon(inboxView), 'Inbox view did not mount')
  const hasRows = await soon(() => rows().length >= 3, 20_000)
  const inboxRowCount = rows().length
  need(hasRows, 'Inbox did not render 3+ live rows', { inboxRowCount })
  const firstId = rows()[0]?.dataset.inboxRow
  return {
    inboxConnected: /Gmail synced|Gmail · showing recent messages/.test(shownText(inboxView())),
    inboxRowCount,
    ...(await archiveAndUndo(inboxRowCount)),
    ...(await triageByKeys(inboxRowCount)),
    ...(await readMessage()),
    committedArchiveId: await archiveForGood(firstId),
    inboxSearchRowCount: await search(),
    ...(await clearSearch(inboxRowCount - 1)),
    inboxBodyExcerpt: shownText(inboxView()).slice(0, 1200),
  }
}

/** @param {number} count */
async function archiveAndUndo(count) {
  need(press(archiveButton(rows()[0])), 'hover archive action missing from collapsed row')
  const archivedInstantly = await rowCountBecomes(count - 1)
  const toastVisible = await soon(() => allPainted('[data-inbox-toast]').length > 0, REACTION_MS)
  need(one('[data-inbox-undo]'), 'undo affordance missing from toast').click()
  return { archivedInstantly, toastVisible, undoRestored: await rowCountBecomes(count) }
}

/** @param {number} count */
async function triageByKeys(count) {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  typeKey('ArrowDown')
  const kbSelected = await soon(() => one('[data-inbox-selected]') !== null, REACTION_MS)
  typeKey('e')
  const kbArchived = await rowCountBecomes(count - 1)
  typeKey('z')
  const kbUndone = await rowCountBecomes(count)
  const seen = { kbSelected, kbArchived, kbUndone }
  need(kbSelected && kbArchived && kbUndone, 'keyboard triage failed', seen)
  return seen
}

async function readMessage() {
  const body = () => one('[data-inbox-detail-body]')
  typeKey('Enter')
  const detailReady = await soon(() => textOf(body()) !== '', 8000)
  const shown = body()
  const style = shown && getComputedStyle(shown)
  const detailFontOk = style?.whiteSpace === 'pre-wrap' && Number.parseFloat(style.fontSize) >= 14
  typeKey('Escape')
  await soon(() => !body(), REACTION_MS)
  return { detailReady, detailFontOk }
}

/** @param {string | undefined} id */
async function archiveForGood(id) {
  const row = rows().find(({ dataset }) => dataset.inboxRow === id) ?? rows()[0]
  press(archiveButton(row))
  await sleep(COMMIT_MS)
  return row?.dataset.inboxRow
}

async function search() {
  const input = need(one('[data-inbox-search]'), 'inbox search input ([data-inbox-search]) missing')
  typeInto(/** @type {HTMLInputElement} */ (input), 'Lunch')
  need(input.closest('form'), 'inbox search input is not inside a form').requestSubmit()
  const isFound = await soon(() => rows().length === 1 && textOf(rows()[0]).includes('Lunch Thursday?'))
  need(isFound, 'inbox search did not narrow to exactly the matching seeded row', {
    inboxSearchRowCount: rows().length,
    inboxSearchRows: rows().map(row => textOf(row).slice(0, 80)),
  })
  return rows().length
}

/** @param {number} count Of the rows that were not archived. */
async function clearSearch(count) {
  const searchLine = () => allPainted('[data-inbox-search-active]')[0]
  const line = searchLine()
  const activeSearchLineText = textOf(one('[data-inbox-search-active]'))
  need(
    line && activeSearchLineText.includes('Showing results for'),
    '"Showing results for" line missing or not visible with search results painted',
    { activeSearchLineText },
  )
  const clear = all('button', line).find(button => textOf(button).includes('Clear'))
  need(clear, 'Clear affordance missing from the active-search line').click()
  const isRestored = await soon(() => !searchLine() && rows().length === count)
  const inboxSearchClearedRowCount = rows().length
  need(isRestored, 'clearing the search did not restore the full (non-archived) inbox', {
    inboxSearchClearedRowCount,
    searchLineStillVisible: Boolean(searchLine()),
  })
  return { inboxSearchActiveLineVisible: true, inboxSearchClearedRowCount }
}

const inboxView = () => one('[data-inbox-view="true"]')
const rows = () => allPainted('[data-inbox-row]')

/** @param {number} count */
const rowCountBecomes = count => soon(() => rows().length === count, REACTION_MS)

/** @param {HTMLElement | undefined} row */
const archiveButton = row => row && one('[data-inbox-archive]', row)

/** @param {string} key */
const typeKey = key => pressKey(key, { target: document.body })
