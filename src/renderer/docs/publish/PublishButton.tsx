import { Globe } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { accountOf } from '../../account/accountOf'
import { useWorkbench } from '../../frame'
import { IconButton, Popover } from '../../ui'
import { renderDocument } from '../export/renderDocument'
import type { HeaderActionProps } from '../overlay/headerAction'
import { PublishControls } from './PublishControls'
import { createPublication } from './publication'

export function PublishButton({ session, surface }: HeaderActionProps) {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const [publication] = useState(() =>
    createPublication({
      bridge,
      session,
      owner: () => accountOf(workbench).state.getState().config?.accountOwner ?? '',
      render: () => renderDocument(surface(), session.state.getState().path),
    }),
  )
  useEffect(() => publication.show(), [publication])
  const { published, serverNewer } = useStore(publication.state)
  const message = useStore(session.state, ({ notice }) => notice)
  const label = !published ? 'Share' : serverNewer ? 'Share: the web copy is newer' : 'Share: live on the web'

  return (
    <Popover
      label="Share on the web"
      align="end"
      className="docs-publish"
      onOpenChange={isOpen => isOpen && publication.refresh()}
      trigger={
        <IconButton
          size="small"
          className="docs-publish-button"
          data-live={published && (serverNewer ? 'behind' : '')}
          label={label}
          icon={<Globe />}
        />
      }
    >
      <PublishControls publication={publication} message={message} onOpenLink={bridge.openExternal} />
    </Popover>
  )
}
