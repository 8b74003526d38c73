import { labelOf, press, pressSettingsKey } from '../frame/screen.page.js'
import { all, bodyText, shows, waitFor } from '../frame/steps.page.js'

const showsSettings = () => /Engines|Computer|Voice|Updates|Account/.test(bodyText())

/** @param {string} key */
export const readTester = key => ({ ok: true, tester: localStorage.getItem(key) })

/** @param {string[]} prompts @param {string} signoff */
export async function copyPrompts(prompts, signoff) {
  await step('Settings (Cmd+,)', () => {
    if (pressButton(/^Settings$/i)) return true
    pressSettingsKey()
    return showsSettings()
  })
  await step('Settings modal', showsSettings)
  await step('Voice tab', () => pressButton(/^Voice$/i) ?? pressButton(/Voice/i))
  await step('Live mic check card', () => shows('Live mic check'))

  const missing = prompts.filter(prompt => !shows(prompt))
  if (missing.length > 0) return failed('missing live prompts', { missing })
  const missingVoiceCreditLabels = ['Account credits', 'Voice spent'].filter(label => !shows(label))
  if (missingVoiceCreditLabels.length > 0)
    return failed('missing voice credit labels', { missingVoiceCreditLabels })
  if (!shows(signoff)) return failed('missing signoff command')

  const button = pressButton(/Copy prompts/i)
  if (!button) return failed('Copy prompts button missing or disabled')
  await step('Copy prompts confirmation', () => isConfirmed(button))
  return { ok: true, expected: prompts }
}

export async function copySignoff() {
  const button = pressButton(/Copy signoff/i)
  if (!button) return failed('Copy signoff button missing or disabled')
  return (await waitFor(() => isConfirmed(button)))
    ? { ok: true }
    : failed('timed out waiting for Copy signoff confirmation')
}

/**
 * Looks beside this button: the other one's message may still be shown while the clipboard holds the old text.
 * @param {HTMLElement} button
 */
const isConfirmed = button => button.parentElement?.innerText.includes('Copied')

/** Returns the pressed button. @param {RegExp} label */
function pressButton(label) {
  const button = all('button').find(each => label.test(labelOf(each)))
  return press(button) ? button : undefined
}

/** @param {string} name @param {() => unknown} look */
async function step(name, look) {
  if (!(await waitFor(look))) throw new Error(`timed out waiting for ${name}: ${bodyText().slice(0, 1200)}`)
}

/** @param {string} error @param {object} [fields] */
const failed = (error, fields) => ({ ok: false, error, ...fields, text: bodyText().slice(0, 1400) })
