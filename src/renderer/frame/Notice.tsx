import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { Button, Dialog, DialogClose } from '../ui'
import { perWindow } from './workbench/perWindow'
import { useWorkbench } from './workbench/useWorkbench'
import type { Workbench } from './workbench/workbench'

const noticeOf = perWindow(() => createStore<{ shown?: { title: string; text: string } }>(() => ({})))

/** Tells why a command did nothing, where it has no screen of its own to say so. */
export const showNotice = (workbench: Workbench, title: string, text: string): void =>
  noticeOf(workbench).setState({ shown: { title, text } })

export function Notice() {
  const notice = noticeOf(useWorkbench())
  const { shown } = useStore(notice)
  if (!shown) return null
  return (
    <Dialog
      open
      isUnasked
      size="small"
      className="frame-notice"
      title={shown.title}
      description={shown.text}
      onOpenChange={() => notice.setState({ shown: undefined })}
      actions={
        <DialogClose>
          <Button>OK</Button>
        </DialogClose>
      }
    />
  )
}
