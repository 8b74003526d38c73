import { createProcessCapture } from '../../../src/lib/base/process/runProcessCapture'
import type { LocalNeeds } from '../../../src/lib/cloudFolders/engine/cloudFolder'
import type { WorkspaceApi } from '../../../src/lib/cloudFolders/engine/remote/workspace'

export const binding = { businessId: 'personal', workspaceId: 'ann' }

export function localNeeds(home: string): LocalNeeds {
  const agentPathEnv = () => ({ PATH: process.env.PATH, HOME: home, LANG: 'C.UTF-8' })
  const runProcessCapture = createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync: async () => home })
  return { home, agentPathEnv, runProcessCapture }
}

/** The person's own computer on the stand-in backend. */
export const personalApi =
  (url: string, token: string): WorkspaceApi =>
  async (method, suffix, { body } = {}) => {
    const headers = { Authorization: `Bearer ${token}` }
    const response = await fetch(`${url}/api/ai-computer${suffix}`, {
      method,
      headers,
      body: JSON.stringify(body),
    })
    if (!response.ok) throw new Error(await response.text())
    return response.json()
  }
