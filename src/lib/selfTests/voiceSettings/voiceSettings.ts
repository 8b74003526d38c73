import { textOf } from '../../base/json/fields'
import { LIVE_MIC_PROMPTS, REAL_MIC_ATTESTATION, signoffCommand, TESTER_KEY } from '../../voice/liveMicCheck'
import type { Driver } from '../frame/driver'
import { pageCode } from '../frame/pageCode'
import screen from '../frame/screen.page.js?raw'
import steps from './voiceSettings.page.js?raw'

/** Tests that the settings show the check with a real microphone, and that its two buttons fill the clipboard. */
export const runVoiceSettingsSmoke: Driver = async ({ inPage, readClipboard }) => {
  const call = pageCode(screen, steps)
  const { tester } = await inPage(call('readTester', TESTER_KEY))
  const expectedSignoffCommand = signoffCommand(textOf(tester))

  const openResult = await inPage(call('copyPrompts', LIVE_MIC_PROMPTS, expectedSignoffCommand))
  const promptsClipboard = await readClipboard()
  const signoffResult = openResult.ok ? await inPage(call('copySignoff')) : null
  const signoffClipboard = signoffResult ? await readClipboard() : ''

  const copied = {
    promptsClipboardOk: openResult.ok && LIVE_MIC_PROMPTS.every(prompt => promptsClipboard.includes(prompt)),
    signoffClipboardOk: signoffClipboard === expectedSignoffCommand,
    realMicAttestationOk: signoffClipboard.includes(REAL_MIC_ATTESTATION),
  }
  const ok = signoffResult?.ok === true && Object.values(copied).every(Boolean)
  return {
    ok,
    openResult,
    signoffResult,
    ...copied,
    expectedSignoffCommand,
    promptsClipboardLength: promptsClipboard.length,
    signoffClipboard,
    ...(!ok && {
      error:
        openResult.error || signoffResult?.error || 'clipboard content did not match live-check controls',
    }),
  }
}
