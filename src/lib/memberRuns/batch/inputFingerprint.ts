/** Changes with all that steers a member: its files, a stop, its own tasks. Its routine writes leave it as it is. */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { memberFolder } from '../../members/memberFiles'
import { readFile } from '../../projects/ownFiles'
import { taskEvidenceDigest } from '../alwaysOn/evidence'
import { memberLoopFilePath } from '../loopFiles'
import { readTasks } from '../tick/memberFiles'

const STEERING_FILES = ['MEMBER.md', 'MISSION.md', 'feedback.md', 'chat.md', 'goals.json']
/** A wake adds these on every pass. */
const GENERATED_GOAL_EVENTS = ['goal_from_mission_reused', 'goal_from_score_reused', 'tick_reused_proposal']

export async function memberInputFingerprint(root: string, member: string): Promise<string> {
  const digest = createHash('sha256')
  for (const name of STEERING_FILES) {
    const bytes = await readFile(join(memberFolder(root, member), name)).catch(() => null)
    if (bytes) digest.update(name).update(name === 'goals.json' ? goalsSemantics(bytes) : bytes)
    else digest.update(`${name}:missing`)
  }
  digest.update((await pathExistsAsync(memberLoopFilePath(root, member, 'stop'))) ? 'stopped' : 'not_stopped')
  return digest.update(taskEvidenceDigest(await readTasks(root), { member })).digest('hex')
}

function goalsSemantics(bytes: Buffer): Buffer | string {
  const file = jsonOf(bytes.toString())
  if (!isRecord(file)) return bytes
  for (const goal of listOf(file.goals).filter(isRecord))
    if (Array.isArray(goal.history))
      goal.history = goal.history.filter(
        entry => !GENERATED_GOAL_EVENTS.includes(textOf(recordOf(entry).event)),
      )
  return JSON.stringify({ ...file, updated_at: undefined })
}
