import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'

/** Whether the events of a Codex run show that the account can't use the model. An answer anywhere says that it can. */
export function rejectedModel(output: string): boolean {
  const events = output.split('\n').map(line => recordOf(jsonOf(line)))
  return !events.some(isAnswer) && events.some(isRejection)
}

export function isAnswer({ type, item }: Fields): boolean {
  const { type: itemType, text } = recordOf(item)
  return type === 'turn.completed' || (type === 'item.completed' && itemType === 'agent_message' && !!text)
}

export function isRejection({ type, error, message }: Fields): boolean {
  if (type !== 'error' && type !== 'turn.failed') return false
  const details = recordOf(error)
  // The service's own answer may come quoted in the message.
  const quoted = () => recordOf(recordOf(jsonOf(textOf(details.message || message))).error)
  const { code, subreason } = details.code || details.subreason ? details : quoted()
  return code === 'model_not_found' || subreason === 'model_not_in_accessible_catalog'
}
