import type { ComponentType } from 'react'
import { ExportMenu } from '../export/ExportMenu'
import { PublishButton } from '../publish/PublishButton'
import { PresentButton } from '../slides/PresentButton'
import type { HeaderActionProps } from './headerAction'
import { OpenAsAppButton } from './OpenAsAppButton'

/** The buttons in a document's header, in this order. */
export const headerActions: readonly ComponentType<HeaderActionProps>[] = [
  OpenAsAppButton,
  PresentButton,
  ExportMenu,
  PublishButton,
]
