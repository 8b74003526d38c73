import type { Contribution } from '../frame'
import { NoticesButton } from './NoticesButton'
import { noticesOf } from './notices'

export const contribution: Contribution = {
  topBarItems: [NoticesButton],
  start: workbench => noticesOf(workbench).start(),
}
