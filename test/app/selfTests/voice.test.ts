import { expect, onTestFinished } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { browserWithMicrophone } from '../../fakes/microphone'
import { voiceService } from '../../fakes/voice/voiceService'
import { runSelfTests } from '../../support/selfTests'
import { temporaryFolder } from '../../support/temporaryFolder'

runSelfTests({
  'a conversation hands work on, and is ended before the exit': {
    name: 'VOICE',
    async prepare({ env, signIn }) {
      await signIn()
      voiceService.onStart = peer => {
        peer.responds = false
        peer.hear('Count the seeds')
      }
      onTestFinished(() => voiceService.peers[0]?.close())
      Object.assign(env, fakeClaude().env, {
        TARQUEN_BROWSER_BIN: browserWithMicrophone(temporaryFolder()),
        TARQUEN_VOICE_SMOKE_EXPECT_TOOL: '1',
        TARQUEN_VOICE_SMOKE_EXPECT_PATTERN: 'run_agent_turn.*count the seeds',
        TARQUEN_VOICE_SMOKE_EXPECT_THREAD_TEXT: 'You said:',
      })
      return () => expect(voiceService.peers[0]!.received.at(-1)).toMatchObject({ type: 'session.close' })
    },
    result: { ok: true, state: 'live', threadTextMatched: true },
  },
  'the voice button stands beside the engine picker': {
    name: 'VOICE_LAYOUT',
    prepare: async ({ signIn }) => void (await signIn()),
    result: { ok: true, schema: 'composer-voice-layout-v1' },
  },
  'a spoken turn that was cut off has its receipt': {
    name: 'VOICE_RESUMABLE_RECEIPT',
    prepare: ({ env, project }) =>
      void Object.assign(env, {
        TARQUEN_VOICE_RESUMABLE_RECEIPT_SMOKE_PROJECT_ID: project.id,
        TARQUEN_VOICE_RESUMABLE_RECEIPT_SMOKE_PROJECT_PATH: project.path,
      }),
    result: { ok: true, receiptStatus: 'interrupted', receiptToolEventCount: 2 },
  },
  'the microphone check is copied from a hidden window': {
    name: 'VOICE_SETTINGS',
    result: { ok: true, signoffClipboard: expect.stringMatching(/^npm run voice:live -- --signoff/) },
  },
})
