import type { Bridge } from '../../../../bridge/page'
import { listOf } from '../../../lib/base/json/fields'
import type { TaskMessage } from '../../../types'

/**
 * What people have written to a task: its title is only the beginning of what was asked. `known` has the board's notes,
 * which may lack older ones.
 */
export async function personsNotes(
  bridge: Pick<Bridge, 'readTaskDetail'>,
  address: { projectPath: string; taskId: string },
  known: readonly TaskMessage[] = [],
): Promise<string> {
  const read = await bridge.readTaskDetail(address).catch(() => undefined)
  return listOf(read?.task?.messages ?? known)
    .filter(({ actor, content }) => actor === 'human' && content?.trim())
    .map(({ content }) => content.trim())
    .join('\n\n')
}
