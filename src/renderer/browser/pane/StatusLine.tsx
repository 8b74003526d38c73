import type { BrowserSurfaceState } from '../../../types'

const STEP_WORDS: Record<string, string> = {
  back: 'going back',
  forward: 'going forward',
  screenshot: 'taking a screenshot',
}

/** Below the page, since nothing can be drawn over that. Always shown, so that the page never jumps. */
export function StatusLine({ surface }: { surface?: BrowserSurfaceState }) {
  const { hoverUrl, agentActive, agentStep = '' } = surface ?? {}
  return (
    <footer className="browser-status">
      <span className="browser-line">{hoverUrl}</span>
      {agentActive && (
        <output>
          <i className="browser-pulse" /> Nuvro is {(STEP_WORDS[agentStep] ?? agentStep) || 'browsing'}
        </output>
      )}
    </footer>
  )
}
