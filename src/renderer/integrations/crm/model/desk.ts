/** The day of one list, and the person's actions in it. Outlives its screen, and so do countdowns. */
import { createStore } from 'zustand/vanilla'
import type { CrmDeskSendRequest, CrmDeskWorkspaceInfo, CrmDraft, CrmFailure } from '../../../../types'
import { plainErrorText } from '../../../ui/plainErrorText'
import { unfinishedSend } from '../../unfinishedSend'
import { type ImportFile, readCrmImportFile } from '../import/crmImport'
import type { CrmDeskApi } from './crmDeskClient'
import { type DeskRow, emailKindOf, nameOf, peopleCount, preparedDraft, rowsOf, sentRow } from './deskRows'

const UNDO_SECONDS = 5
const SAVE_AFTER_MS = 800
const LONGEST_SEND_MS = 70_000
/** After these statuses the email may have been sent, so a retry could send it twice. */
const UNANSWERED = [0, 502, 504]

export interface DeskState {
  /** Undefined until the day is loaded. */
  rows?: DeskRow[]
  workspace?: CrmDeskWorkspaceInfo
  isGmailOff: boolean
  /** From the last load. Earlier rows stay, unless the person may no longer see them. */
  failure?: CrmFailure
  view: 'today' | 'all'
  selectedId?: string
  /** Typed drafts, by the recipient's id. */
  edits: Record<string, CrmDraft>
  /** At 0 seconds it is being sent. */
  outgoing?: { id: string; name: string; seconds: number }
  line?: { text: string; isError?: boolean; undo?: () => void }
  busy?: 'checking' | 'importing'
  asksForGmail: boolean
}

export type Desk = ReturnType<typeof createDesk>

/** `listKey` identifies the person and the list. */
export function createDesk(api: CrmDeskApi, listKey: string) {
  const state = createStore<DeskState>(() => ({
    isGmailOff: false,
    view: 'today',
    edits: {},
    asksForGmail: false,
  }))
  const { getState: get, setState: set } = state
  const tell = (text: string, undo?: () => void) => set({ line: { text, undo } })
  const warn = (text: string) => set({ line: { text, isError: true } })
  const unfinished = unfinishedSend(listKey)
  const unsaved = new Map<string, ReturnType<typeof setTimeout>>()
  let saving = Promise.resolve()
  let countdown: ReturnType<typeof setInterval> | undefined
  let latestLoad = 0
  let isAbandoned = false
  unfinished.tellLeftover(warn)

  async function refresh(): Promise<void> {
    const load = ++latestLoad
    const day = await api.loadToday()
    if (load !== latestLoad) return
    if (!day.ok) return set({ failure: day, ...([401, 403].includes(day.status) && { rows: undefined }) })
    const isGmailOff = day.gmailConnected === false
    set({ rows: rowsOf(day, Date.now()), workspace: day.workspace, isGmailOff, failure: undefined })
  }

  /** Saves in order, so that an older text never replaces a newer one. */
  function saveDraft(leadId: string, draft: CrmDraft): void {
    clearTimeout(unsaved.get(leadId))
    unsaved.delete(leadId)
    saving = saving.then(async () => {
      if (isAbandoned) return
      const saved = await api.mark({ leadId, action: 'draft', draft })
      if (!saved.ok) warn(`The draft was not saved. ${inWords(saved.error)}`)
    })
  }

  function send() {
    const { rows, selectedId, edits, outgoing, isGmailOff } = get()
    const row = rows?.find(({ person }) => person.id === selectedId)
    const kind = row && emailKindOf(row)
    if (!kind || outgoing) return
    if (isGmailOff) return set({ asksForGmail: true })
    const [id, name] = [row.person.id, nameOf(row.person)]
    const draft = edits[id] ?? preparedDraft(row)
    if (!isComplete(draft.body) || (kind === 'first' && !isComplete(draft.subject)))
      return warn('Fill the highlighted part before sending.')

    if (unsaved.has(id)) saveDraft(id, draft)
    unfinished.note(
      `Your email to ${name} was not sent: its countdown was cut short.`,
      (UNDO_SECONDS + 2) * 1000,
    )
    set({ outgoing: { id, name, seconds: UNDO_SECONDS }, line: undefined })
    countdown = setInterval(() => {
      const seconds = get().outgoing!.seconds - 1
      set({ outgoing: { id, name, seconds } })
      if (seconds === 0) void deliver({ leadId: id, ...draft, kind }, name)
    }, 1000)
  }

  async function deliver(request: CrmDeskSendRequest, name: string): Promise<void> {
    clearInterval(countdown)
    const unconfirmed = `Your email to ${name} may not have gone out. Look in your sent mail first.`
    unfinished.note(unconfirmed, LONGEST_SEND_MS)
    await saving
    if (isAbandoned) return
    const sent = await api.send(request)
    if (sent.ok) {
      unfinished.clear()
      const { [request.leadId]: _, ...edits } = get().edits
      set({ edits, rows: get().rows?.map(row => (row.person.id === request.leadId ? sentRow(row) : row)) })
      tell(
        request.kind === 'first' ? `Sent to ${name}. Follow-up reminder set.` : `Follow-up sent to ${name}.`,
      )
    } else warn(UNANSWERED.includes(sent.status) ? unconfirmed : inWords(sent.error))
    set({ outgoing: undefined })
    // Even after a failure, as an email without an answer may have been sent.
    await refresh()
  }

  /** Returns whether there was a countdown. */
  function stopCountdown(): boolean {
    if (!get().outgoing?.seconds) return false
    clearInterval(countdown)
    set({ outgoing: undefined })
    return true
  }

  async function mark(row: DeskRow, action: 'skip' | 'unskip' | 'handled'): Promise<void> {
    const marked = await api.mark({ leadId: row.person.id, action })
    if (!marked.ok) return warn(inWords(marked.error))
    const name = nameOf(row.person)
    if (action === 'skip') tell(`Skipped ${name}.`, () => void mark(row, 'unskip'))
    else tell(action === 'handled' ? `Done with ${name}.` : `${name} is back on the list.`)
    await refresh()
  }

  async function work(busy: DeskState['busy'], step: () => Promise<unknown>): Promise<void> {
    if (get().busy) return
    set({ busy })
    await step()
    await refresh()
    set({ busy: undefined })
  }

  return {
    state,
    refresh,
    send,
    mark,
    tell,
    warn,
    importLeads: api.importLeads,
    /** Pasted text that hasn't been imported yet. */
    toAdd: { text: '' },
    select: (selectedId?: string) => set({ selectedId }),
    showView: (view: DeskState['view']) => set({ view }),
    closeGmailPrompt: () => set({ asksForGmail: false }),
    checkReplies: () => work('checking', api.checkReplies),

    dismissLine(): void {
      if (!get().outgoing) unfinished.clear()
      set({ line: undefined })
    },

    edit(id: string, draft: CrmDraft): void {
      set({ edits: { ...get().edits, [id]: draft } })
      clearTimeout(unsaved.get(id))
      unsaved.set(id, setTimeout(saveDraft, SAVE_AFTER_MS, id, draft))
    },

    undo(): void {
      if (!stopCountdown()) return
      unfinished.clear()
      tell('Not sent. Your draft is still here.')
    },

    upload: (file: ImportFile) =>
      work('importing', async () => {
        const read = await readCrmImportFile(file)
        const result = read.ok ? await api.importLeads(read) : read
        if (result.ok) tell(`Added ${peopleCount(result.added)} from ${file.name}.`)
        else warn(inWords(result.error))
      }),

    /** Called after a sign-out: nothing may be sent under the next person's name. */
    abandon(): void {
      isAbandoned = true
      stopCountdown()
      unfinished.stopTelling()
    },
  }
}

const inWords = (error: string) => plainErrorText(error, 'That did not work. Try again.')

const isComplete = (text: string) => text.trim() !== '' && !/[[\]]/.test(text)
