/**
 * `voice-live`: lists what to say into a real microphone before a release.
 * `voice-live --signoff …`, as the voice settings word it: writes into the voice log that somebody has, and all went well.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { makeDataFolder, tarquenDir } from '../src/lib/application/dataFolder'
import { createGit } from '../src/lib/base/process/git'
import { LIVE_MIC_PROMPTS, REAL_MIC_WORDS } from '../src/lib/voice/liveMicCheck'
import { appendVoiceTelemetryEvent } from '../src/lib/voice/telemetry/voiceLog'
import { runScript } from './lib/runScript'

const options = {
  signoff: { type: 'boolean' },
  'pass-all': { type: 'boolean' },
  tester: { type: 'string' },
  'confirm-real-mic': { type: 'string' },
} as const

runScript({ options }, async ({ values, appPath }) => {
  if (!values.signoff) return void console.log(LIVE_MIC_PROMPTS.join('\n'))
  const { 'pass-all': isAllWell, tester, 'confirm-real-mic': words } = values
  if (!isAllWell || !tester || words !== REAL_MIC_WORDS)
    throw new Error('Nothing was signed off. Copy the whole command from Settings, Voice.')

  const { stdout: commit } = await createGit(() => process.env).runGit(appPath, [
    'rev-parse',
    '--short',
    'HEAD',
  ])
  const message = `${tester} signed off the live mic check${commit && ` of ${commit}`}.`
  const folder = tarquenDir(homedir())
  makeDataFolder(folder)
  await appendVoiceTelemetryEvent(join(folder, 'voice-telemetry.jsonl'), {
    kind: 'voice_live_signoff',
    source: 'voice-live',
    status: 'passed',
    severity: 'info',
    message,
  })
  console.log(message)
  return 0
})
