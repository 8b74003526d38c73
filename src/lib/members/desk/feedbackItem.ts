/** The words of one item of a member's feedback. Pages use this too. */
import { fileNameOf } from '../../base/text/fileName'
import { compactPlainText } from '../../base/text/plainText'

const ITEM_CHAR_LIMIT = 360

export const compactMemberFeedbackItem = (text: unknown) => compactPlainText(text, ITEM_CHAR_LIMIT)

type Attached = { name?: string; filename?: string; path?: string }

/** The item for a message that may consist of attachments only. */
export const memberFeedbackInboxHoldText = (text: string, attachments: readonly Attached[]): string =>
  compactMemberFeedbackItem(text) || memberFeedbackInboxAttachmentLabel(attachments)

function memberFeedbackInboxAttachmentLabel(attachments: readonly Attached[]): string {
  if (attachments.length === 0) return ''
  const names = attachments.map(({ name, filename, path = '' }) =>
    compactPlainText(name || filename || fileNameOf(path), 80),
  )
  return compactMemberFeedbackItem([...new Set(names.filter(Boolean))].join(', ')) || 'see attached'
}
