/**
 * Sends the lab's picture to the town, at most twice a minute, or at once if it is no longer for everybody. Nothing waits
 * for it, and failures are ignored.
 */

export const LAB_SLUG = /^[a-z0-9][a-z0-9-]{0,62}$/

const LAB_PUSH_MS = 30_000
const TIMEOUT_MS = 8000

export interface LabPublisherNeeds {
  getToken: () => Promise<string>
  backendUrl: string
  request?: (url: string, init: RequestInit) => Promise<Response>
}

/**
 * True if the picture was sent at once; false if it was postponed or refused. `isWanted` is asked when it is sent: until
 * then, the person may have switched the lab off, or somebody else may have signed in.
 */
export type PublishLab = (
  slug: string,
  view: { public?: boolean },
  isWanted: () => Promise<boolean>,
) => boolean

export function createLabPublisher({ getToken, backendUrl, request = fetch }: LabPublisherNeeds): PublishLab {
  let lastPushAt = -Infinity
  /** The latest postponed picture. */
  let held: (() => Promise<void>) | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Whether everybody may see the latest picture. */
  let isPublic = false

  async function push(...[slug, view, isWanted]: Parameters<PublishLab>): Promise<void> {
    lastPushAt = performance.now()
    try {
      const token = (await isWanted()) && (await getToken())
      if (!token) return
      const response = await request(`${backendUrl.replace(/\/+$/, '')}/api/world/lab`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
        body: JSON.stringify({ slug, view }),
        signal: AbortSignal.timeout(TIMEOUT_MS),
      })
      await response.body?.cancel()
    } catch {
      // The next view sends a newer picture.
    }
  }

  function pushHeld(): void {
    void held?.()
    forgetHeld()
  }

  function forgetHeld(): void {
    clearTimeout(timer)
    held = undefined
  }

  return (slug, view, isWanted) => {
    if (!LAB_SLUG.test(slug)) return false
    // The person has been told that nobody else sees it, and may quit now.
    const isClosed = isPublic && !view.public
    isPublic = view.public === true
    if (isClosed) forgetHeld()
    const waitMs = isClosed ? 0 : lastPushAt + LAB_PUSH_MS - performance.now()
    if (waitMs <= 0 && !held) {
      void push(slug, view, isWanted)
      return true
    }
    if (!held) timer = setTimeout(pushHeld, waitMs).unref()
    held = () => push(slug, view, isWanted)
    return false
  }
}
