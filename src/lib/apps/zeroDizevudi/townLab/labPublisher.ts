/**
 * Sends the lab's picture to the town, at most twice a minute. The first that is no longer for everybody goes at once, and
 * again until it has arrived. Nothing waits for it, and other failures are ignored.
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
  /** Everybody may still see an earlier picture, though the latest is for the person alone. */
  let isClosing = false

  async function push(...picture: Parameters<PublishLab>): Promise<void> {
    const [slug, view, isWanted] = picture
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
      if (response.ok && !view.public) isClosing = false
    } catch {
      // The next view sends a newer picture.
    }
    // The person may look at no campaign any more.
    if (isClosing && !view.public && !held) hold(() => push(...picture))
  }

  function hold(send: () => Promise<void>): void {
    if (!held) timer = setTimeout(pushHeld, lastPushAt + LAB_PUSH_MS - performance.now()).unref()
    held = send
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
    isClosing = !isPublic && (isClosing || isClosed)
    if (isClosed) forgetHeld()
    if (isClosed || (!held && performance.now() >= lastPushAt + LAB_PUSH_MS)) {
      void push(slug, view, isWanted)
      return true
    }
    hold(() => push(slug, view, isWanted))
    return false
  }
}
