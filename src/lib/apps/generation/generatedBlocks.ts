/** Generates the texts and pictures for a document's blocks. */
import type { Outcome } from '../../../types'
import type { Account } from '../../account/account'
import type { ApiJson } from '../../backend/apiJson'
import { refuse } from '../../base/answers'
import { listOf, recordOf, textOf } from '../../base/json/fields'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { GenerationEngines } from './generationEngines'

const LOCAL_TEXT_TURN = { model: 'claude-sonnet-5-5', timeoutMs: 90_000, budgetUsd: '0.50' }
const PICTURE = { n: 1, size: '1024x1024', model: 'gpt-image-2', quality: 'low', output_format: 'jpeg' }

export interface GeneratedBlocksNeeds {
  engines: GenerationEngines
  account: Pick<Account, 'getConfigPayloadAsync' | 'getDefaultAgentId'>
  apiJson: ApiJson
  logTelemetry: LogTelemetry
}

export type GeneratedBlocks = ReturnType<typeof createGeneratedBlocks>

export function createGeneratedBlocks({ engines, account, apiJson, logTelemetry }: GeneratedBlocksNeeds) {
  /** Tries the cloud first, which needs no program here, and Claude Code when offline or signed out. */
  async function blockLlm(words: unknown): Promise<Outcome<{ text: string }>> {
    const prompt = textOf(words).slice(0, 16_000).trim()
    if (!prompt) return refuse('Empty prompt.')
    const fast = await engines.generateBlockTextViaNuvro2Fast(prompt)
    const turn = fast.ok ? fast : await engines.runAppGenerationTurn(prompt, LOCAL_TEXT_TURN)
    if (!turn.ok) return refuse(turn.error)
    const text = turn.text.trim()
    if (!text) return refuse('No output.')
    logTelemetry('block_llm_generated', { len: text.length, source: fast.ok ? 'nuvro2-fast' : 'local-cli' })
    return { ok: true, text }
  }

  async function blockImage(words: unknown): Promise<Outcome<{ dataUrl: string }>> {
    const prompt = textOf(words).slice(0, 1000).trim()
    if (!prompt) return refuse('Empty prompt.')
    const {
      backendUrl,
      authToken: token,
      agentId,
    } = await account.getConfigPayloadAsync({ includeCli: false })
    if (!backendUrl || !token) return refuse('Sign in to Nuvro to generate images.')
    const agent = agentId || (await account.getDefaultAgentId(backendUrl, token))
    if (!agent) return refuse('No Nuvro agent found for image generation.')
    const answer = await apiJson(backendUrl, `/api/agent/${encodeURIComponent(agent)}/image/generate`, {
      method: 'POST',
      token,
      timeoutMs: 180_000,
      body: { prompt, ...PICTURE },
    })
    const image = textOf(listOf(recordOf(answer).images)[0])
    if (!image) return refuse('No image returned from Nuvro.')
    const base64 = image.replace(/^data:image\/[^;]+;base64,/, '')
    if (!base64) return refuse('Image response was empty.')
    logTelemetry('block_image_generated', {})
    return { ok: true, dataUrl: `data:image/jpeg;base64,${base64}` }
  }

  return { blockLlm, blockImage }
}
