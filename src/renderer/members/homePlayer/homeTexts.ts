/** How the home player stands, in words. */
import { pluralize } from '../../../lib/base/text/pluralize'
import type { HomePlayerStatus } from '../../../types'
import { sizeText } from '../../cloudFolders/texts'

export const NOT_SET_UP = 'Olni could not be set up. Try again.'

const FAILURES: Record<string, string> = {
  'uv-missing': 'Setting up needs the tool uv, 0.8.0 or newer. Install it and try again.',
  'uv-too-old': 'The tool uv on this Mac is too old. Update it to 0.8.0 or newer and try again.',
  'uv-download': 'The setup tool could not be downloaded. Check your connection and try again.',
  busy: 'Another Nuvro window is setting Olni up. Try again when it has finished.',
  timeout: 'A step took too long and was stopped. Try again.',
  stalled: 'The download stopped moving. Check your connection; it goes on where it was.',
  'load-check': 'The model did not start. Trying again repairs it.',
}

export const failureLine = ({ failed, reason = '' }: HomePlayerStatus): string | undefined =>
  failed ? (FAILURES[reason] ?? NOT_SET_UP) : undefined

export const readyLine = ({ jobs, offline }: HomePlayerStatus): string =>
  [jobs ? `${pluralize(jobs, 'answer')} so far.` : 'Ready.', offline && 'Nothing left this Mac.']
    .filter(Boolean)
    .join(' ')

/** In his own chat, which knows the mail and can open apps. */
export const olnisReadyLine = (status: HomePlayerStatus): string =>
  status.jobs ? readyLine(status) : 'Ready. Ask about your mail, have a reply drafted, or an app opened.'

export function statusLine(status: HomePlayerStatus): string {
  const { state, total, refresh, refreshing, cancelled } = status
  if (state === 'unsupported') return 'Olni needs a Mac with Apple silicon, and cannot run on this computer.'
  if (state === 'downloading' || refreshing) return progressLine(status)
  if (refresh) return `An update of ${sizeText(total)} is waiting. Olni keeps answering meanwhile.`
  if (state === 'ready') return olnisReadyLine(status)
  if (cancelled) return 'Setup was cancelled. What was downloaded is kept for the next time.'
  return `A private teammate who answers from a model on this Mac. One download${total ? ` of ${sizeText(total)}` : ''}.`
}

function progressLine({ cancelling, stage, step, steps, done, total }: HomePlayerStatus): string {
  if (cancelling) return 'Stopping…'
  if (stage === 'runtime') return step ? `Preparing, step ${step} of ${steps}…` : 'Preparing…'
  if (stage === 'verifying') return 'Checking the download…'
  if (stage === 'checking') return 'Starting the model once…'
  return done && total ? `${sizeText(done)} of ${sizeText(total)} downloaded` : 'Downloading the model…'
}
