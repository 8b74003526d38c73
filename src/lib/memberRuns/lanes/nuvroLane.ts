/** The cloud engine, through `qv`. Its last record says how the turn went, whatever its exit status. */
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { scriptPathIn } from '../../base/process/scriptLauncher'
import { truncate } from '../../base/text/plainText'
import { buildQvStreamArgs, qvLaunch } from '../../engines/qv/qvProgram'
import { type AgentResult, appendCapped, type LaneContext, type LaneRequest, LONGEST_OUTPUT } from './lane'
import { type LaneRun, PROMPT_MARK, runLane, tellAnswer } from './runLane'

type NuvroLane = NonNullable<AgentResult['lane']>

const LANES: Record<NuvroLane, { label: string; models: string[] }> = {
  fast: { label: 'Nuvro 2.5', models: ['fast', 'nuvro2-fast'] },
  pro: { label: 'Nuvro 2 Pro', models: ['pro', 'nuvro2-pro', 'nuvro-api'] },
  max: { label: 'Nuvro 2 Max', models: ['max', 'nuvro2-max'] },
}

export interface NuvroRequest extends LaneRequest {
  qvBin?: string | null
  /** From `nuvroFallbackEnv`, when the tick has fallen back to the fast lane. */
  fallbackEnv?: NodeJS.ProcessEnv | null
}

export function nuvroLane(model: unknown): NuvroLane {
  const name = textOf(model).trim().toLowerCase()
  return (Object.keys(LANES) as NuvroLane[]).find(lane => LANES[lane].models.includes(name)) ?? 'fast'
}

export async function spawnNuvroAgent(context: LaneContext, request: NuvroRequest): Promise<AgentResult> {
  const lane = nuvroLane(request.model)
  const records = createQvReader(context.onProgress)
  context.onProgress({ kind: 'phase', text: `${LANES[lane].label} is working on this.` })
  const result = await runLane(context, request, {
    engine: 'nuvro',
    ...(await launchFor(context, request, lane)),
    onStdoutLine: records.read,
    onOversize: records.skipOversized,
  })
  const { answer, hasFailed, error } = records.finish()
  const output = answer === undefined ? result.output : truncate(answer, LONGEST_OUTPUT)
  tellAnswer(context, output)
  return {
    ...result,
    model: lane,
    lane,
    output,
    ...(hasFailed && { ok: false, error: error || result.error || 'the Nuvro lane turn failed' }),
  }
}

export function createQvReader(onProgress: LaneContext['onProgress']) {
  let last: Fields | undefined
  let result: Fields | undefined
  let streamed = ''
  let sawOversized = false

  return {
    read(line: string): void {
      const record = jsonOf(line)
      last = isRecord(record) ? record : undefined
      if (last?.type === 'result') result = last
      else if (last?.type === 'text_delta') streamed = appendCapped(streamed, textOf(last.content))
      else if (last?.type === 'tool_call') {
        const words = [textOf(last.tool) || 'tool', textOf(recordOf(last.input).path)]
        onProgress({ kind: 'tool', text: words.filter(Boolean).join(' ') })
      }
    },

    skipOversized(): void {
      sawOversized = true
      last = undefined
    },

    finish() {
      const { ok, output, error } = result ?? last ?? {}
      const isLost = sawOversized && !result && typeof ok !== 'boolean'
      return {
        answer: typeof output === 'string' ? output : streamed || undefined,
        isOk: ok === true,
        hasFailed: ok === false || isLost,
        error: textOf(error) || (isLost ? 'The Nuvro result exceeded the worker line limit.' : ''),
      }
    },
  }
}

async function launchFor(
  { env, appPath }: LaneContext,
  { qvBin, fallbackEnv, prompt }: NuvroRequest,
  lane: NuvroLane,
): Promise<Omit<LaneRun, 'engine' | 'onStdoutLine'>> {
  const argsFor = (words: string) => buildQvStreamArgs({ lane, route: 'local', prompt: words })
  const launch = await qvLaunch(
    fallbackEnv ? scriptPathIn(appPath, 'nuvro-fast-runner') : qvBin || env.TARQUEN_QV_BIN || 'qv',
  )
  const program = { ...launch, env: { ...(fallbackEnv ?? env), ...launch.env } }
  if (fallbackEnv)
    return { ...program, input: prompt, recordedCommand: 'Nuvro Fast (cloud with local workspace tools)' }
  return {
    ...program,
    args: [...launch.args, ...argsFor(prompt)],
    recordedCommand: ['qv', ...argsFor(PROMPT_MARK)].join(' '),
  }
}
