import { expect, onTestFinished, test, vi } from 'vitest'
import { voiceActionsAtWork } from '../../../../../test/support/voiceActionsAtWork'

const events = [
  {
    summary: 'Design sync',
    start: { dateTime: '2026-03-01T09:00:00-08:00' },
    attendees: ['Ada', { email: 'bo@example.org' }],
  },
  {
    title: 'design review',
    start: { date: '2026-03-02' },
    description: '<b>Guest speakers</b>: the host. Doors at 6',
  },
]
const failing = { errors: [{ account_id: 'work' }] }

test.each([
  [{ query: 'Design Review' }, {}, 'I found design review at 2026-03-02.'],
  [
    { targetDateIso: '2026-03-02T20:00:00Z', wantsSpeakers: true },
    {},
    'the host are listed as guest speakers.',
  ],
  [{ query: 'ada', wantsSpeakers: true }, {}, 'Ada and bo@example.org are listed on the event.'],
  [
    { targetDateIso: 'soon' },
    failing,
    'I did not find a matching calendar event for that. Calendar is incomplete for work.',
  ],
  [{}, { ...failing, accounts: [] }, 'Could not check Calendar for work.'],
])('west of Greenwich, a search for %j', async (fields, coverage, sentence) => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { act, googleApiJson } = voiceActionsAtWork()
  googleApiJson.mockResolvedValue({ events, accounts: ['home'], ...coverage })
  const { message, error } = await act('calendar_search', { days: 365, ...fields })
  expect(message ?? error).toBe(sentence)
  expect(googleApiJson.mock.calls).toMatchObject([
    ['', expect.stringMatching(/\?days=60$/), { businessId: 'b1' }],
  ])
})
