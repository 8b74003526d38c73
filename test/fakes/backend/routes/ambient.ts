/** The judge of heard lines. It knows a request by its first word, and takes all else for talk in the room. */
import { refuse } from '../answers'
import type { Routes } from '../routing'

const KINDS: [RegExp, string][] = [
  [/^(?:play|pause|resume|skip)\b/i, 'play_pause_media'],
  [/^(?:open|switch to)\b/i, 'switch_or_open_app'],
  [/^(?:what|why|how|who|when)\b/i, 'question'],
  [/^(?:draft|write|build|fix|research|email|send)\b/i, 'task'],
]

export const routes: Routes = {
  'POST /api/ambient/judge'({ body }) {
    const { line, previous_lines, screen: _, wording_id = 'current', ...unknown } = body
    if (!Array.isArray(previous_lines) || wording_id !== 'current' || Object.keys(unknown).length > 0)
      return refuse(422, 'Invalid request')
    const [, choice = 'none'] = KINDS.find(([opening]) => opening.test(String(line))) ?? []
    const to_me = choice === 'none' ? 0.05 : 0.9
    return { to_me, kind: { choice, probs: { [choice]: 0.9 } }, needs_screen: false, model: 'judge-1' }
  },
}
