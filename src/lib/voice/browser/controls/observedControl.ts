import type { Fields } from '../../../base/json/fields'
import { compactVoiceText } from '../../actions/words'
import { bounded } from '../bridge'

/** How an answer describes the page's button or link. */
export const observedControl = (page: Fields) => ({
  ...bounded(page, { label: 120, tag: 30, role: 30, type: 30 }),
  controlKind: compactVoiceText(page.kind, 30) || 'control',
  hrefPreview: compactVoiceText(page.href, 160),
})
