import { recordOf, textOf } from '../../base/json/fields'
import type { OneShotTurn } from '../../cloudEngine/oneShotTurn'
import type { MemberDreamNeeds } from './memberDream'

const UNFINISHED_STATUSES = ['error', 'timeout', 'interrupted']

/** Never tried again: the first try may have been charged. */
export const createDreamTurn =
  (oneShotTurn: OneShotTurn): MemberDreamNeeds['turn'] =>
  async prompt => {
    const answer = await oneShotTurn(prompt, {
      retries: 0,
      body: { max_output_tokens: 1500, allow_external_actions: false, cleanup_external_actions: false },
    })
    if (!answer) throw new Error('Sign in to use Nuvro 2.5 for Dream')
    const { text, receipt } = answer
    const { success, status, error } = recordOf(receipt)
    if (!text || success === false || UNFINISHED_STATUSES.includes(textOf(status)))
      throw new Error(textOf(error) || 'The review did not finish. Your memory is unchanged')
    return { text, receipt }
  }
