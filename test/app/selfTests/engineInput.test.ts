import { join } from 'node:path'
import { expect } from 'vitest'
import { FIXTURE_PATHS } from '../../../src/lib/selfTests/contextRouter/contextRouter'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { runSelfTests, type SelfTestPlace } from '../../support/selfTests'

function captureClaude({ env, home }: SelfTestPlace, name: string): void {
  const capture = join(home, 'capture.json')
  Object.assign(env, fakeClaude().env, {
    FAKE_CLAUDE_CAPTURE: capture,
    [`TARQUEN_${name}_SMOKE_CAPTURE_FILE`]: capture,
  })
}

runSelfTests({
  'a receipt’s four actions lead on': {
    name: 'RECEIPT_ACTION',
    prepare({ env, saveChat }) {
      Object.assign(env, fakeClaude().env, fakeCodex().env)
      const prompt = 'receipt action smoke original request'
      const receipt = { schema: 'tarquen.nuvro2.turn_receipt.v1', prompt, status: 'error', success: false }
      for (const action of ['Resume', 'Retry', 'Claude', 'Codex'])
        saveChat(`Receipt Action Smoke ${action}`, [prompt, { text: 'It broke off.', receipt }])
    },
    result: {
      ok: true,
      results: [
        { key: 'resume' },
        { key: 'retry' },
        { key: 'handoff-claude' },
        // A new chat may get its name a moment after it is shown, but by now the one before has it.
        { key: 'handoff-codex', excerpt: expect.stringContaining('handoff -> ') },
      ],
    },
  },
  'Claude goes on in its saved session': {
    name: 'LOCAL_CLAUDE_RESUME',
    prepare(place) {
      const sessionId = '6f1c2a54-0b7e-4d39-9a41-5c8e7d20b3f6'
      captureClaude(place, 'LOCAL_CLAUDE_RESUME')
      place.env.TARQUEN_LOCAL_CLAUDE_RESUME_SMOKE_SESSION_ID = sessionId
      place.saveChat('Claude Resume Smoke', ['Are you there?', 'ready for resume smoke'], { sessionId })
    },
    result: {
      ok: true,
      resumeArgOk: true,
      promptArgOk: true,
      capture: { cwd: expect.stringMatching(/garden$/) },
    },
  },
  'a request for a fix brings its breadcrumbs': {
    name: 'CONTEXT_ROUTER',
    prepare(place) {
      const { env, write, saveChat } = place
      captureClaude(place, 'CONTEXT_ROUTER')
      env.TARQUEN_CONTEXT_ROUTER = '1'
      for (const path of FIXTURE_PATHS) write(`garden/${path}`, '')
      write('garden/nuvro/MAP.md', FIXTURE_PATHS.map(path => `- ${path}`).join('\n'))
      write('garden/nuvro/TODO.md', '- refresh-interrupted-turn-T1: keep the transcript\n')
      saveChat('Context Router Smoke', ['Are you there?', 'ready for the fix prompt'])
    },
    result: { ok: true, itemCount: 4 },
  },
  'a chosen folder becomes the first project': {
    name: 'WORKING_DIRECTORY',
    prepare({ env, home, write, saveChat }) {
      write('demo/README.md', '# Demo')
      env.TARQUEN_FAKE_PICK_DIRECTORY = join(home, 'demo')
      saveChat('Working Directory Smoke', ['Are you there?', 'ready for cwd smoke'])
    },
    result: { ok: true, firstProjectLabel: 'demo' },
  },
})
