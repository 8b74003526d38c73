import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { runSelfTests, type SelfTestPlace } from '../../support/selfTests'

/** Its engine works on a self-test's message until it is stopped. */
const chatWithClaude =
  (title: string, ready: string) =>
  ({ env, saveChat }: SelfTestPlace) => {
    Object.assign(env, fakeClaude().env)
    saveChat(title, ['Are you there?', ready])
  }

runSelfTests({
  'Stop ends a turn': {
    name: 'STOP_CONTROL',
    prepare: chatWithClaude('Stop Control Smoke', 'ready to test stop'),
    result: { ok: true, stoppedText: true, stopButtonCleared: true },
  },
  'a self-test without its chat fails and says why': {
    name: 'STOP_CONTROL',
    prepare: ({ env }) => void Object.assign(env, { TARQUEN_STOP_CONTROL_SMOKE_TIMEOUT_MS: '500' }),
    result: { ok: false, error: 'Stop Control Smoke thread did not render' },
  },
  'the team’s view ends a running and a waiting turn': {
    name: 'AGENT_ACTIVITY',
    allSurfaces: true,
    prepare: chatWithClaude('Agent Activity Smoke', 'ready to test activity'),
    result: { ok: true, activityPanel: true, panelCanceled: true },
  },
  'two quick messages wait': {
    name: 'BUSY_STATE',
    prepare: chatWithClaude('Busy State Smoke', 'ready to test busy state'),
    result: { ok: true, queueControlCount: 1 },
  },
  'a reload ends the turn and its engine': {
    name: 'REFRESH_INTERRUPTED',
    prepare(place) {
      const marker = join(place.home, 'killed.json')
      place.env.TARQUEN_REFRESH_INTERRUPTED_KILLED_FILE = marker
      chatWithClaude('Refresh Interrupted Smoke', 'ready to test refresh')(place)
      return () =>
        expect(JSON.parse(readFileSync(marker, 'utf8'))).toMatchObject({
          signal: 'SIGTERM',
          pid: expect.any(Number),
        })
    },
    result: { ok: true, restoreResult: { draftCleared: true, stopVisible: false } },
  },
  'a click into the composer revives nothing': {
    name: 'COMPOSER_FOCUS',
    prepare: ({ saveChat }) =>
      saveChat('Composer Focus Smoke', [
        'composer focus smoke user seed',
        { text: '', pending: true, statusLabel: 'voice handoff running' },
      ]),
    result: { ok: true, stalePendingRestored: true, focusActive: true },
  },
})
