/** What a tester says into a real microphone before a release, and the command with which they sign it off. */
export const LIVE_MIC_PROMPTS = [
  'Open Nuvro Desktop and inspect the mic.',
  'Say: what project am I in?',
  'Say: show me what the threads are doing.',
  'Say: what voice commands can I say?',
  'Say: open settings, then say: open tasks.',
  'Say: ask Dozadur Irerod to check this project and give me a 2 bullet update.',
  'Say: make a tiny copy-only edit in Nuvro Desktop, then verify and summarize.',
]

/** Where the window keeps the tester's name. */
export const TESTER_KEY = 'tarquen:voice-tester:v1'

export const REAL_MIC_WORDS = 'I tested this in the desktop app with a real microphone'
export const REAL_MIC_ATTESTATION = `--confirm-real-mic "${REAL_MIC_WORDS}"`

export function signoffCommand(tester: string): string {
  // The name is pasted into a shell, between double quotes.
  const name = tester.replace(/[^\p{L}\p{N} .'@_-]/gu, '').trim() || 'Tester'
  return `npm run voice:live -- --signoff --pass-all --tester "${name}" ${REAL_MIC_ATTESTATION}`
}
