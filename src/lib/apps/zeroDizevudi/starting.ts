/** Turns a folder and a question into a campaign. Nothing is recorded until the person has approved the test. */
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { CampaignAnswer } from '../../../types'
import { MINUTE_MS } from '../../base/durations'
import { messageOf } from '../../base/errors'
import { type Fields, hasText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { collapseSpaces, lineStart } from '../../base/text/plainText'
import { isThere, memberFile, teamOf } from './campaignFolder'
import type { CampaignIndex } from './campaignIndex'
import { asWords, type CampaignTool, parseJson, TEST_TIMEOUT_MS } from './campaignTool'
import { CAMPAIGN_ID, LEAD_PATTERN, nameOf, plain, readingOf } from './words'

const KNOWN_ROLES = new Map([
  ['researcher', 'Digs in and writes down what it finds'],
  ['builder', 'Makes the change and proves it works'],
  ['validator', 'Checks the work and its proof'],
])

export function createStarting(tool: CampaignTool, index: CampaignIndex, now: () => number) {
  /**
   * Lets the tool create a missing file, and leaves an existing one, which is the person's. Returns whether it was
   * created.
   */
  async function ensure(file: string, folder: string, args: string[], timeoutMs: number, otherwise: string) {
    if (await isThere(file)) return false
    const { status, stderr, error } = await tool.run(folder, args, { person: true, timeoutMs })
    if (status !== 0 || !(await isThere(file))) throw new Error(stderr.trim() || error || otherwise)
    return true
  }

  async function prepareFolder(folder: string, lead: string): Promise<boolean> {
    const init = ['init', '--minimal', '--yes', '--no-commit']
    const unfinished = 'Nuvro setup did not finish. Try starting again.'
    const installed = await ensure(join(folder, 'nuvro/nuvro.md'), folder, init, 120_000, unfinished)
    for (const slug of new Set([lead, 'validator'])) {
      const description = KNOWN_ROLES.get(slug) ?? 'Leads the campaign and records its findings'
      const create = ['member', 'create', slug, `--role=${nameOf(slug)}`, `--description=${description}`]
      const notMade = `Could not create the ${nameOf(slug)} teammate.`
      await ensure(memberFile(folder, slug), folder, create, 60_000, notMade)
    }
    return installed
  }

  return {
    async inspect(folder: string): Promise<CampaignAnswer<'inspect'>> {
      const [names, team] = await Promise.all([readdir(folder).catch(() => []), teamOf(folder)])
      return {
        name: basename(folder),
        files: names.filter(name => !name.startsWith('.')).length,
        members: team.slice(0, 6).map(({ slug }) => slug),
      }
    },

    /** The tool writes a test and runs it once: it must fail at first. */
    async draft(folder: string, goal: unknown): Promise<CampaignAnswer<'draft'>> {
      const question = collapseSpaces(goal)
      if (!question || question.length > 300) throw new Error('The question needs to be one sentence.')
      const args = ['campaign', 'new', asWords(question), '--json']
      const { stdout, stderr } = await tool.run(folder, args, { person: true, timeoutMs: 5 * MINUTE_MS })
      const answer = parseJson(stdout) ?? {}
      const { id, title, judge, why } = recordOf(answer.draft)
      if (answer.ok !== true || !hasText(judge) || !hasText(id) || !CAMPAIGN_ID.test(id))
        throw new Error(plain(answer.error || stderr.trim() || 'No test came back.', 240))
      return {
        draft: { id, title: plain(title, 120), judge, why: plain(why, 400), ...readingOf(answer.reading) },
      }
    },

    async start(folder: string, asked: Fields) {
      const args = startArguments(asked)
      await tool.resolveCli()
      const installed = await prepareFolder(folder, textOf(asked.lead))
      const otherwise = 'The campaign did not start.'
      let id: string
      try {
        const answer = await tool.campaign(folder, args, {
          person: true,
          timeoutMs: TEST_TIMEOUT_MS,
          otherwise,
        })
        id = textOf(recordOf(answer.campaign).id)
        if (!CAMPAIGN_ID.test(id)) throw new Error(otherwise)
      } catch (failure) {
        const error = messageOf(failure)
        return { ok: false, error, refused: /already done|fails first/i.test(error) }
      }
      await index.add({ id, folder, createdAt: new Date(now()).toISOString(), seen: [] })
      return { id, installed }
    },
  }
}

function startArguments(asked: Fields): string[] {
  const [title, check] = [collapseSpaces(asked.goal), trimmedTextOf(asked.judge)]
  const [lead, id, budget] = [textOf(asked.lead), textOf(asked.id), Number(asked.budget)]
  const [bet, wrongIf] = [lineStart(asked.bet, 300), lineStart(asked.wrongIf, 300)]
  if (!title || title.length > 200) throw new Error('The goal needs to be one sentence.')
  if (!LEAD_PATTERN.test(lead)) throw new Error('Pick a lead.')
  if (!check || check.length > 500) throw new Error('The campaign needs one check.')
  return [
    ...['start', asWords(title), '--judge', asWords(check), '--owner', lead, '--seat', 'validator:review'],
    ...(budget > 0 && budget <= 1000 ? ['--budget', String(budget)] : []),
    ...(CAMPAIGN_ID.test(id) ? ['--id', id] : []),
    ...(bet ? ['--bet', asWords(bet)] : []),
    ...(bet && wrongIf ? ['--wrong-if', asWords(wrongIf)] : []),
  ]
}
