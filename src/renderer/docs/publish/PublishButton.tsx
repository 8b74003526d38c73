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

export function PublishButton(props: HeaderActionProps) {
  const owner = useStore(accountOf(useWorkbench()).state, ({ config }) => config?.accountOwner ?? '')
  // What was shown to the last person, such as who has read their page, goes with them.
  return <OwnerPublishButton key={owner} {...props} />
}

function OwnerPublishButton({ session, surface }: HeaderActionProps) {
  const { bridge } = useWorkbench()
  const [publication] = useState(() =>
    createPublication({
      bridge,
      session,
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
