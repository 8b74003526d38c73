/** Every action on one field or control of the person's page. */
import { editingActions } from './editing'
import { focusedControlActions } from './focusedControl'
import { optionActions } from './options'
import { fieldReadingActions } from './reading'
import { selectionActions } from './selection'
import { switchActions } from './switches'
import { wholeTextActions } from './wholeText'

export const fieldActions = {
  ...fieldReadingActions,
  ...wholeTextActions,
  ...selectionActions,
  ...editingActions,
  ...optionActions,
  ...switchActions,
  ...focusedControlActions,
}
