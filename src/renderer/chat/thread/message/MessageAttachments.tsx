import type { ReactNode } from 'react'
import type { Attachment } from '../../../../types'
import { useLocalPicture } from '../../markdown'
import './attachments.css'

export const MessageAttachments = ({ attachments = [] }: { attachments?: readonly Attachment[] }) =>
  attachments.length > 0 && (
    <ul className="chat-attachments" data-message-attachments="true" aria-label="Attachments">
      {attachments.map(attachment => {
        const chip = <AttachmentChip attachment={attachment} />
        return (
          <li key={attachment.path}>
            {kindLabel(attachment) === 'Image' && !attachment.error ? (
              <AttachmentImage attachment={attachment} fallback={chip} />
            ) : (
              chip
            )}
          </li>
        )
      })}
    </ul>
  )

function AttachmentChip({ attachment }: { attachment: Attachment }) {
  const { path, name, sizeBytes = 0, error } = attachment
  return (
    <span className="chat-attachment-chip" title={path}>
      <span>{kindLabel(attachment)}</span> {name}
      {sizeBytes > 0 && <span> {Math.max(1, Math.round(sizeBytes / 1024))} KB</span>}
      {error && <em>{error}</em>}
    </span>
  )
}

interface AttachmentImageProps {
  attachment: Attachment
  /** Stands there until the picture has come, and stays when it doesn't. */
  fallback: ReactNode
}

export function AttachmentImage({ attachment: { path, name }, fallback }: AttachmentImageProps) {
  const address = useLocalPicture(path)
  if (!address) return fallback
  return <img src={address} alt={name} title={name} data-message-attachment-image="true" />
}

function kindLabel({ kind, mimeType = '' }: Attachment): string {
  if (kind === 'image' || mimeType.startsWith('image/')) return 'Image'
  if (kind === 'pdf' || mimeType === 'application/pdf') return 'PDF'
  return kind === 'text' || mimeType.startsWith('text/') ? 'Text' : 'File'
}
