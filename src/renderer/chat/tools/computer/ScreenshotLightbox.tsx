import { Dialog, VisuallyHidden } from 'radix-ui'
import { Button } from '../../../ui'

interface ScreenshotLightboxProps {
  src: string
  label: string
  onClose: () => void
}

/** One picture over the whole window. Any press puts it away. */
export const ScreenshotLightbox = ({ src, label, onClose }: ScreenshotLightboxProps) => (
  <Dialog.Root open onOpenChange={onClose}>
    <Dialog.Portal>
      <Dialog.Content
        className="chat-screenshot-lightbox"
        aria-modal="true"
        aria-label={`Screenshot after: ${label}`}
        aria-describedby={undefined}
        data-computer-shot-enlarged="true"
        onClick={onClose}
        onEscapeKeyDown={event => event.stopImmediatePropagation()}
      >
        <VisuallyHidden.Root asChild>
          <Dialog.Title>Screenshot after: {label}</Dialog.Title>
        </VisuallyHidden.Root>
        <img src={src} alt={`Screen after: ${label}`} />
        <p>{label}</p>
        <Button>Close</Button>
      </Dialog.Content>
    </Dialog.Portal>
  </Dialog.Root>
)
