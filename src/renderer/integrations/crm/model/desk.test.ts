import { expect, onTestFinished, test, vi } from 'vitest'
import { sampleLeads, sectionsOf } from '../../../../../test/fakes/crm/deskList'
import type { CrmDeskDay } from '../../../../types'
import { importSummary, importTexts } from '../import/crmImport'
import type { CrmDeskApi } from './crmDeskClient'
import { createDesk } from './desk'
import { formatDeskTime, nextSendWindowOpening } from './deskTimes'

const BEN = 'ben@example.com'
const draft = { subject: 'Greens', body: 'Hi Ben' }

/** Ben, who has had no email yet, is selected. */
async function openDesk(facts: Partial<CrmDeskDay> = {}) {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key),
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  })
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals())
  const day = { ok: true, ...sectionsOf(sampleLeads()), gmailConnected: null, ...facts } as CrmDeskDay
  const api = {
    loadToday: vi.fn<CrmDeskApi['loadToday']>(async () => day),
    send: vi.fn<CrmDeskApi['send']>(async () => ({ ok: true, threadId: 't' })),
    mark: vi.fn<CrmDeskApi['mark']>(async () => ({ ok: true })),
    importLeads: vi.fn<CrmDeskApi['importLeads']>(async () => ({
      ok: true,
      added: 1,
      updated: 0,
      skipped: 0,
      problems: [],
    })),
    checkReplies: async () => {},
  }
  const desk = createDesk(api, 'ann')
  await desk.refresh()
  desk.select(BEN)
  return { desk, api, shown: desk.state.getState }
}

test('an email can be taken back for five seconds, waits for its draft, and leaves once', async () => {
  const { desk, api, shown } = await openDesk()
  let finishSaving = () => {}
  api.mark.mockReturnValue(new Promise(resolve => (finishSaving = () => resolve({ ok: true }))))
  desk.edit(BEN, draft)
  desk.send()
  await vi.advanceTimersByTimeAsync(4900)
  desk.undo()
  expect(shown().outgoing).toBeUndefined()

  for (const wait of [1000, 9000, 9000]) {
    desk.send()
    await vi.advanceTimersByTimeAsync(wait)
  }
  expect(api.send).not.toHaveBeenCalled()
  finishSaving()
  await vi.runAllTimersAsync()
  expect(api.send.mock.calls).toEqual([[{ leadId: BEN, kind: 'first', ...draft }]])
  expect(shown().line?.text).toBe('Sent to Ben Okoro. Follow-up reminder set.')
})

test.each([
  ['a part is still to fill', {}, { body: 'Hi [first name],' }, { line: { isError: true } }],
  ['the subject is blank', {}, { subject: ' ' }, { line: { isError: true } }],
  ['Gmail is off', { gmailConnected: false }, {}, { asksForGmail: true }],
  ["the conversation is somebody else's", { fresh: [{ ...sampleLeads()[3]!, canFollowUp: false }] }, {}, {}],
])('nothing is sent while %s', async (_, facts, text, expected) => {
  const { desk, api, shown } = await openDesk(facts)
  desk.edit(BEN, { ...draft, ...text })
  desk.send()
  await vi.runAllTimersAsync()
  expect(api.send).not.toHaveBeenCalled()
  expect(shown()).toMatchObject(expected)
})

test('a countdown that was cut short is told by the next desk, and not sent', async () => {
  const { desk, api } = await openDesk()
  desk.edit(BEN, draft)
  desk.send()
  desk.abandon()
  const next = createDesk(api, 'ann')
  await vi.runAllTimersAsync()
  expect(next.state.getState().line?.text).toContain('Your email to Ben Okoro was not sent')
  expect(api.send).not.toHaveBeenCalled()
})

test('an email that still waits for its draft does not leave under the next person', async () => {
  const { desk, api } = await openDesk()
  api.mark.mockReturnValue(new Promise(resolve => setTimeout(resolve, 9000, { ok: true })))
  desk.edit(BEN, draft)
  desk.send()
  await vi.advanceTimersByTimeAsync(6000)
  desk.abandon()
  await vi.runAllTimersAsync()
  expect(api.send).not.toHaveBeenCalled()
})

test('a bad connection keeps the people on the screen, and a refusal takes them away', async () => {
  const { desk, api, shown } = await openDesk()
  for (const [status, count] of [
    [0, 8],
    [403, undefined],
  ] as const) {
    api.loadToday.mockResolvedValue({ ok: false, error: 'No.', status })
    await desk.refresh()
    expect(shown().rows?.length).toBe(count)
  }
})

test('imports are summed, stop at a failure, and refuse a file that is too large', async () => {
  const { desk, api, shown } = await openDesk()
  const total = await importTexts(['file', 'pasted'], api.importLeads)
  expect(total.ok && importSummary(total)).toBe('Added 2 people.')
  api.importLeads.mockClear().mockResolvedValueOnce({ ok: false, error: 'No.' })
  expect(await importTexts(['file', 'pasted'], api.importLeads)).toEqual({ ok: false, error: 'No.' })
  await desk.upload(new File(['a'.repeat(500_001)], 'people.csv'))
  expect(shown().line?.text).toContain('too much text')
  expect(api.importLeads).toHaveBeenCalledOnce()
})

test('a file keeps its letters, also one from a spreadsheet on Windows or with a letter cut in two', async () => {
  const { desk, api } = await openDesk()
  for (const bytes of [
    Buffer.from('Zoë,zoe@example.com'),
    Buffer.from('Zoë,zoe@example.com', 'latin1'),
    Buffer.concat([Buffer.from('Zoë,zoe@example.com,Caf'), Buffer.from([0xc3])]),
  ]) {
    await desk.upload(new File([bytes], 'people.csv'))
    expect(api.importLeads.mock.lastCall?.[0].text).toMatch(/^Zoë,zoe@example.com/)
  }
})

test('times of the desk', () => {
  const now = new Date(2026, 2, 9, 20).getTime()
  expect(formatDeskTime(new Date(2026, 2, 10, 9).getTime(), now)).toBe('Tomorrow 9am')
  expect(formatDeskTime(new Date(2026, 2, 13, 14, 30).getTime(), now)).toBe('Fri 2:30pm')
  expect(nextSendWindowOpening(Date.parse('2026-03-09T12:00Z'), 'Asia/Kathmandu')).toBe(
    Date.parse('2026-03-10T03:15Z'),
  )
  expect(nextSendWindowOpening(now, 'west')).toBeUndefined()
})
