import { Popover } from 'radix-ui'
import { type FormEvent, useEffect, useState } from 'react'
import { messageOf } from '../../../../../lib/base/errors'
import {
  type DataBlockEdit,
  mergeTeamIntoFleet,
  readDataBlockEdit,
  writeDataBlockEdit,
} from '../../../../../lib/docs/blocks/dataBlockEdit'
import { Button } from '../../../../ui'
import type { Surface } from '../../surface'
import { blockConfig, blockKind, isGenuine } from '../blockConfig'
import { partOf, rewriteBlock } from '../blockDisplay'
import { DataFields } from './DataFields'
import '../../../../ui/float.css'
import './dataEditor.css'

const ROOM_FOR_ROWS = 528

interface Opened {
  block: HTMLElement
  first: DataBlockEdit
}

/** The form for a data block's values. It opens by the block's Edit button, or a double click on what it shows. */
export function DataEditor({ surface }: { surface: Surface }) {
  const [opened, setOpened] = useState<Opened>()
  useEffect(() => {
    const listening = new AbortController()
    const openFrom =
      (part: string) =>
      ({ target }: Event) => {
        const block = (target as Element).closest(part)?.closest<HTMLElement>('[data-md-block]')
        const first = block && isGenuine(block) && readDataBlockEdit(blockKind(block), blockConfig(block))
        if (first) setOpened({ block, first })
      }
    surface.root.addEventListener('click', openFrom('[data-md-block-edit]'), listening)
    surface.root.addEventListener('dblclick', openFrom('.apps-card, .apps-image'), listening)
    return () => listening.abort()
  }, [surface])
  return (
    opened && (
      <DataForm
        key={opened.block.dataset.mdBlockRaw}
        {...opened}
        surface={surface}
        onClose={() => setOpened(undefined)}
      />
    )
  )
}

function DataForm({ block, first, surface, onClose }: Opened & { surface: Surface; onClose: () => void }) {
  const [edit, setEdit] = useState(first)
  const [remark, setRemark] = useState('')
  const { bridge, projectPath } = surface.host

  function save() {
    onClose()
    if (edit !== first && block.isConnected) rewriteBlock(block, surface, writeDataBlockEdit(edit))
  }

  function leave(event: Pick<FormEvent, 'preventDefault'>, finish: () => void) {
    event.preventDefault()
    finish()
    partOf(block, 'edit')?.focus({ preventScroll: true })
  }

  async function fillFromTeam() {
    if (!projectPath) return
    try {
      const members = await bridge.listProjectTeam(projectPath, true)
      setRemark(members.length > 0 ? '' : 'This project has no team yet.')
      setEdit(now => {
        const config = writeDataBlockEdit(now)
        return readDataBlockEdit('fleet', { ...config, agents: mergeTeamIntoFleet(config.agents, members) })!
      })
    } catch (error) {
      setRemark(messageOf(error))
    }
  }

  return (
    <Popover.Root open>
      <Popover.Anchor virtualRef={{ current: anchorOf(block, edit) }} />
      <Popover.Portal>
        <Popover.Content
          className="ui-float docs-data-editor"
          aria-label={`Edit ${edit.lang}`}
          sideOffset={6}
          collisionPadding={8}
          // A stray click must not cost what was typed.
          onInteractOutside={save}
          onEscapeKeyDown={event => leave(event, onClose)}
          onCloseAutoFocus={event => event.preventDefault()}
          data-native-page-overlay=""
        >
          <form onSubmit={event => leave(event, save)}>
            <DataFields edit={edit} onChange={change => setEdit({ ...edit, ...change })} />
            {remark && <small role="alert">{remark}</small>}
            <footer>
              {edit.lang === 'fleet' && projectPath && (
                <Button look="quiet" onClick={fillFromTeam}>
                  Fill from the team
                </Button>
              )}
              <span />
              <Button onClick={event => leave(event, onClose)}>Cancel</Button>
              <Button look="primary" type="submit">
                Save
              </Button>
            </footer>
          </form>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}

/** The form is below its block. With rows it would be squeezed there, so it may cover part of the block. */
function anchorOf(block: HTMLElement, { lang }: DataBlockEdit) {
  if (lang !== 'chart' && lang !== 'fleet') return block
  return {
    contextElement: block,
    getBoundingClientRect() {
      const { left, width, bottom } = block.getBoundingClientRect()
      return new DOMRect(left, Math.max(0, Math.min(bottom, innerHeight - ROOM_FOR_ROWS)), width, 0)
    },
  }
}
