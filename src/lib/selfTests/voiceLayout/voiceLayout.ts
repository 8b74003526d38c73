import inspector from '../../voice/composerLayout.page.js?raw'
import type { Driver } from '../frame/driver'
import { pageCode } from '../frame/pageCode'

/** Tests that the voice button and the engine picker beside it can both be used. */
export const runVoiceLayoutSmoke: Driver = ({ inPage, timeoutMs }) =>
  inPage(pageCode(inspector)('inspectVoiceComposerLayout', { timeoutMs }))
