/** One picture that sums up a reply as a small status board. The backend draws it, and it is kept as an attachment. */
import { randomBytes } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { GetConfigPayload } from '../../account/configuration'
import type { ApiJson } from '../../backend/apiJson'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { listOf, recordOf, textOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'
import type { LogTelemetry } from '../../telemetry/logTelemetry'

const PICTURE = {
  n: 1,
  size: '1024x1024',
  model: 'gpt-image-2.5-flare',
  quality: 'low',
  output_format: 'jpeg',
}

export interface VisualSummaryNeeds {
  imagesFolder: string
  apiJson: ApiJson
  getConfigPayloadAsync: GetConfigPayload
  getDefaultAgentId: (backendUrl: string, token: string) => Promise<string>
  approveReadPath: (path: string) => unknown
  logTelemetry: LogTelemetry
}

export function createVisualSummaries(needs: VisualSummaryNeeds) {
  const { imagesFolder, apiJson, logTelemetry } = needs

  async function store(bytes: Buffer): Promise<string> {
    const path = join(imagesFolder, `${Date.now()}-${randomBytes(3).toString('hex')}-visual-summary.jpg`)
    await mkdir(imagesFolder, { recursive: true })
    await writeFileAtomic(path, bytes)
    await needs.approveReadPath(path)
    return path
  }

  return async function generateVisualSummary({ message, context }: { message: string; context?: unknown }) {
    const { backendUrl, authToken: token, agentId } = await needs.getConfigPayloadAsync({ includeCli: false })
    if (!backendUrl || !token) return refuse('Sign in to Nuvro to generate visual summaries.')
    const text = lineStart(message, 4000)
    if (!text) return refuse('No message text to visualize.')
    try {
      const agent = agentId || (await needs.getDefaultAgentId(backendUrl, token))
      if (!agent) return refuse('No Nuvro agent found for image generation.')
      const prompt = buildVisualSummaryPrompt(text, context)
      const answer = await apiJson(backendUrl, `/api/agent/${encodeURIComponent(agent)}/image/generate`, {
        method: 'POST',
        token,
        body: { prompt, ...PICTURE },
        timeoutMs: 180_000,
      }).then(recordOf)

      const [image] = listOf(answer.images)
      if (typeof image !== 'string') return refuse('No image returned from Nuvro.')
      const base64 = image.replace(/^data:image\/[^;,]+;base64,/, '')
      const bytes = Buffer.from(base64, 'base64')
      if (bytes.length === 0) return refuse('Image response was empty.')

      const path = await store(bytes)
      const model = textOf(answer.model_used) || PICTURE.model
      logTelemetry('visual_summary_generated', {
        model,
        size: textOf(answer.size_used) || PICTURE.size,
        path,
      })
      const generatedAt = textOf(answer.generated_at) || new Date().toISOString()
      return { ok: true, dataUrl: `data:image/jpeg;base64,${base64}`, path, prompt, model, generatedAt }
    } catch (error) {
      logTelemetry('visual_summary_failed', { error: messageOf(error) })
      return refuse(messageOf(error, 'Visual summary generation failed'))
    }
  }
}

function buildVisualSummaryPrompt(message: string, context: unknown): string {
  const target = lineStart(message, 900)
  const lines = listOf(context)
    .slice(-4)
    .map(recordOf)
    .map(({ role, text }) => `${role === 'user' ? 'User' : 'Nuvro'}: ${lineStart(text, 420)}`)
  return [
    'Fast visual summary board. Dark charcoal board near #111 with light text and one warm amber accent (#f59e0b). No purple or blue.',
    'Show only what happened, current status, gap, and next action in 3 to 4 blocks. State each fact exactly once across blocks and never repeat it.',
    'Use sentence-case badges only: Live, Planned, Blocked, Next. Use simple flat icons. No people, 3D, decoration, long text, or concept art.',
    '',
    'Conversation context:',
    lines.join('\n') || target,
    '',
    'Primary answer to visualize:',
    target,
  ].join('\n')
}
