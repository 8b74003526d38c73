import { expect, test } from 'vitest'
import { voiceActionsAtWork } from '../../../test/support/voiceActionsAtWork'

test('one permission is one action of that kind, and each decision is logged once', async () => {
  const { act, allowed, send, desktop, isTrustedSender, logTelemetry, googleApiJson } = voiceActionsAtWork()
  const request = { ...allowed('open_site'), target: 'x' }
  isTrustedSender.mockReturnValueOnce(false)
  expect(await send(request)).toEqual({ ok: false, kind: 'open_site', error: 'untrusted sender' })
  const unconfirmed = { ok: false, code: 'confirm_human_intent_required' }
  expect(await send({ ...request, kind: 'type_text', text: 'hello' })).toMatchObject(unconfirmed)
  expect(await Promise.all([send(request), send(request)])).toMatchObject([
    { ok: true, message: 'Opened X.' },
    unconfirmed,
  ])
  expect(desktop.openOrdinaryExternal.mock.calls).toEqual([['https://x.com/home']])

  expect(await act('check_google_ads_integration')).toMatchObject({
    error: 'Unsupported voice desktop action.',
  })
  googleApiJson.mockRejectedValueOnce(new Error('Unsupported media type'))
  expect(await act('calendar_search')).toEqual({
    ok: false,
    kind: 'calendar_search',
    error: 'Unsupported media type',
  })

  expect(logTelemetry.mock.calls.map(([, { action, rule }]) => `${action} ${rule}`).sort()).toEqual([
    'calendar_search action_error',
    'open_site missing_intent_ticket',
    'open_site ok',
    'open_site untrusted_sender',
    'other unsupported_arg',
    'type_text missing_intent_ticket',
  ])
})

test('a calendar search is not made for a project that has gone', async () => {
  const { act, googleContextForSender, googleApiJson, logTelemetry } = voiceActionsAtWork()
  googleContextForSender.mockResolvedValueOnce({ ok: false, error: 'Gone.' })
  expect(await act('calendar_search', { projectId: 'old' })).toMatchObject({ ok: false, error: 'Gone.' })
  expect([googleApiJson.mock.calls, logTelemetry.mock.calls]).toEqual([[], []])
})

test('the keys go to the application that was in front before the question, or to none', async () => {
  const { act, send, frontApp, standIn, scripts } = voiceActionsAtWork()
  const inFront = { when: 'frontmostApplication', stdout: '4711\n' }
  const comesBack = { when: 'unix id is 4711', stdout: 'back\n' }
  standIn.answer('osascript', inFront, comesBack)
  await frontApp.note()
  await act('type_text', { text: 'Grüße' })
  expect(
    standIn
      .calls('osascript')
      .slice(1)
      .map(({ args }) => args.join('\n')),
  ).toEqual([
    expect.stringContaining('unix id is 4711'),
    expect.stringMatching(/KeyboardSetUnicodeString.*\nGrüße$/s),
  ])

  // macOS may ignore `activate`, and another application stays in front.
  standIn.answer('osascript', inFront)
  await frontApp.note()
  expect(await act('type_text', { text: 'again' })).toMatchObject({
    error: 'Could not return to the app you were in.',
  })
  expect(JSON.stringify(standIn.calls())).not.toContain('again')

  // After a Cancel, the person's application comes back to the front.
  standIn.answer('osascript', inFront, comesBack)
  await frontApp.note()
  const before = scripts().length
  await send({ kind: 'type_text', text: 'never' })
  await expect.poll(() => String(scripts().slice(before)), { timeout: 10_000 }).toContain('unix id is 4711')
})
