import { Button, LossQuestion } from '../../ui'

/** A copy of the document that others can edit, and what would be lost there. */
export interface Replacing {
  title: string
  description: string
  /** Shows the copy as it is now. */
  look?: { label: string; open: () => void }
  replace: () => void
}

export function ReplaceQuestion({ of: replacing, onClose }: { of?: Replacing; onClose: () => void }) {
  return (
    <LossQuestion
      open={replacing !== undefined}
      title={replacing?.title}
      description={replacing?.description}
      confirm="Replace"
      onCancel={onClose}
      onConfirm={() => {
        onClose()
        replacing?.replace()
      }}
    >
      {replacing?.look && <Button onClick={replacing.look.open}>{replacing.look.label}</Button>}
    </LossQuestion>
  )
}
