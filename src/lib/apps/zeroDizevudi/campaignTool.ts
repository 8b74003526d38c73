/** The command-line tool for campaigns, and the reader of its answers. */
import type { CampaignView } from '../../../types'
import { singleFlight } from '../../base/async/singleFlight'
import { MINUTE_MS } from '../../base/durations'
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import type { CampaignProcesses, CliOptions } from './campaignProcesses'

export type CampaignTool = ReturnType<typeof createCampaignTool>

/** For commands that run a campaign's test. */
export const TEST_TIMEOUT_MS = 16 * MINUTE_MS

export function createCampaignTool(processes: Pick<CampaignProcesses, 'candidates' | 'runCli'>) {
  let chosen: string | undefined

  /** A failed search isn't cached, as the person may install the tool meanwhile. */
  const search = singleFlight(async () => {
    for (const cli of await processes.candidates()) {
      const help = await processes.runCli(cli, process.cwd(), ['campaign', 'help'], { timeoutMs: 15_000 })
      const knows = (command: string) => help.stdout.includes(`campaign ${command}`)
      if (help.status === 0 && knows('answer') && knows('new')) return cli
    }
    return undefined
  })

  async function resolveCli(missing = 'This needs the Nuvro CLI with campaigns.'): Promise<string> {
    chosen ??= await search()
    if (!chosen) throw new Error(missing)
    return chosen
  }

  const run = async (folder: string, args: string[], options?: CliOptions) =>
    processes.runCli(await resolveCli(), folder, args, options)

  /** Returns a successful campaign command's answer. Otherwise throws the tool's own words. */
  async function campaign(folder: string, args: string[], options: CliOptions & { otherwise?: string } = {}) {
    await resolveCli('This needs the Nuvro CLI with campaigns. Update nuvro, then reopen the app.')
    const { stdout, stderr, error } = await run(folder, ['campaign', ...args, '--json'], options)
    const answer = parseJson(stdout)
    if (answer?.ok === true) return answer
    const words = answer
      ? textOf(answer.error) || options.otherwise
      : (stderr.trim() || error).split('\n').at(-1)
    throw new Error(words || 'nuvro campaign did not answer.')
  }

  return {
    resolveCli,
    run,
    campaign,

    /** `campaign` is the tool's unchanged record; `known` adds missing lists as empty ones. */
    async show({ id, folder }: { id: string; folder: string }) {
      const { campaign: record, next = null } = await campaign(folder, ['show', id])
      return { campaign: record as CampaignView, known: withLists(record), next }
    },
  }
}

export function withLists(record: unknown): CampaignView {
  const fields = recordOf(record)
  const lists = ['seats', 'asks', 'missions'].map(name => [name, listOf(fields[name]).filter(isRecord)])
  return { title: '', judge: '', owner: '', ...fields, ...Object.fromEntries(lists) }
}

/** The last line with a JSON object, else the whole output. */
export function parseJson(output: string): Fields | undefined {
  // Tries the whole output first, as an indented answer may contain a one-line object.
  for (const text of [output, ...output.split('\n').reverse()]) {
    const value = jsonOf(text.trim())
    if (isRecord(value)) return value
  }
  return undefined
}

/** The person's words as an argument. The added space keeps a leading dash from being read as an option. */
export const asWords = (text: string): string => (text.startsWith('-') ? ` ${text}` : text)
