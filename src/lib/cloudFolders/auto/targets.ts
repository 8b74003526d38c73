/** What automatic syncing needs to know of a linked project's cloud computer, without waking it. */
import type { ApiJsonOptions } from '../../backend/apiJson'
import { accountMarker, type SignedInAccount } from '../../backend/staleReads'
import { MINUTE_MS } from '../../base/durations'
import { isRecord } from '../../base/json/json'

const TARGET_TTL_MS = 10 * MINUTE_MS

/** The signed-in person, with a way to call the backend on their behalf. */
export interface CloudFolderAccount {
  account: SignedInAccount
  call: (pathname: string, options?: ApiJsonOptions) => Promise<unknown>
}

export interface TargetsNeeds<Target extends { ok: boolean }> {
  /** Null when nobody is signed in. */
  cloudFolderAccount: () => Promise<CloudFolderAccount | null>
  cloudFolderTarget: (account: CloudFolderAccount, computerId: string) => Promise<Target>
  now?: () => number
}

export function createTargets<Target extends { ok: boolean }>(needs: TargetsNeeds<Target>) {
  const { cloudFolderAccount, cloudFolderTarget, now = Date.now } = needs
  const cloudFolderTargets = new Map<string, { at: number; target: Target }>()

  return {
    /** The computer that a project is synced with; null if it can't be determined. */
    async cloudFolderTargetCached(computerId: string): Promise<Target | null> {
      try {
        const signedIn = await cloudFolderAccount()
        if (!signedIn) return null
        // "personal" means a different computer for each person.
        const key = JSON.stringify([accountMarker(signedIn.account), computerId])
        const known = cloudFolderTargets.get(key)
        if (known && now() - known.at < TARGET_TTL_MS) return known.target
        const target = await cloudFolderTarget(signedIn, computerId)
        if (!target.ok) return null
        cloudFolderTargets.set(key, { at: now(), target })
        return target
      } catch {
        return null
      }
    },

    async cloudFolderIsAwake({ computerId }: { computerId?: string }): Promise<boolean> {
      try {
        const signedIn = computerId ? await cloudFolderAccount() : null
        const answer = await signedIn?.call(statusRoute(computerId!), { timeoutMs: 10_000 })
        return isRecord(answer) && (answer.status || answer.state) === 'running'
      } catch {
        return false
      }
    },
  }
}

function statusRoute(computerId: string): string {
  if (computerId === 'personal') return '/api/ai-computer/user/status'
  return `/api/business/${encodeURIComponent(computerId.replace(/^team:/, ''))}/ai-computer/status`
}
