import { File, Image, X } from 'lucide-react'
import { memo, useState } from 'react'
import type { Attachment } from '../../../../types'
import { IconButton } from '../../../ui'
import { useLocalPicture } from '../../markdown/useLocalPicture'
import './attachmentChips.css'
import { isHeic, isPicture } from './pictures'

export interface AttachmentChipsProps {
  attachments: readonly Attachment[]
  previewOf: (path: string) => string | undefined
  onRemove: (attachment: Attachment) => void
}

/** The files that go with the next message. */
export const AttachmentChips = ({ attachments, previewOf, onRemove }: AttachmentChipsProps) => (
  <ul className="chat-attachment-chips" aria-label="Attached files">
    {attachments.map(attachment => (
      <li key={attachment.path} title={attachment.path}>
        <Picture attachment={attachment} address={previewOf(attachment.path)} />
        <span>{attachment.name}</span>
        <IconButton
          label={`Remove ${attachment.name}`}
          icon={<X />}
          size="small"
          onClick={() => onRemove(attachment)}
        />
      </li>
    ))}
  </ul>
)

const Picture = memo(({ attachment, address }: { attachment: Attachment; address?: string }) => {
  const [isBroken, setBroken] = useState(false)
  const isShowable = isPicture(attachment) || isHeic(attachment)
  // The page has the bytes only of dropped and pasted pictures.
  const read = useLocalPicture(isShowable && !address ? attachment.path : null)
  const source = address ?? read
  if (!isShowable) return <File />
  if (isBroken || !source) return <Image />
  return <img src={source} alt="" onError={() => setBroken(true)} />
})
