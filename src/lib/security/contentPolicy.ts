import { DEFAULT_APP_URL, DEFAULT_BACKEND_URL } from '../application/settings'
import { DEFAULT_DEV_ORIGIN } from './rendererPage'

/** A voice session runs between the page and this service; nearly everything else goes through the main process. */
const VOICE_HOST = 'api.openai.com'

/** The document in which HTML that isn't ours runs (`public/sandbox.html`): it has what it brings along, and no more. */
export const SANDBOX_POLICY = [
  'sandbox allow-scripts',
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  'img-src data: blob:',
  'media-src data: blob:',
  'font-src data:',
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

export interface ContentPolicyOptions {
  /** Set in a development build only. */
  devOrigin?: string
  /** More connections for a development build, separated by commas; read for each policy. */
  devConnectSources?: () => string | undefined
}

/** Makes the content security policy of the application's own page. */
export function createCspHeaderBuilder({ devOrigin, devConnectSources }: ContentPolicyOptions) {
  const devOrigins = devOrigin ? [devOrigin, DEFAULT_DEV_ORIGIN] : []

  const moreConnections = () => {
    if (!devOrigin) return []
    const listed = devConnectSources?.()?.split(',') ?? []
    return [
      ...devOrigins.flatMap(origin => [origin, webSocketForm(origin)]),
      'ws://127.0.0.1:5173',
      ...listed.map(source => source.trim()).filter(Boolean),
    ]
  }

  return function buildCspHeader(): string {
    const directives = {
      'default-src': ["'self'"],
      'script-src': ["'self'", ...(devOrigin ? ["'unsafe-inline'", "'unsafe-eval'"] : []), ...devOrigins],
      'style-src': ["'self'", "'unsafe-inline'", ...devOrigins],
      'img-src': ["'self'", 'data:', 'blob:', 'file:'],
      'font-src': ["'self'", 'data:'],
      'media-src': ["'self'", 'blob:', 'mediastream:'],
      'connect-src': [
        "'self'",
        new URL(DEFAULT_BACKEND_URL).origin,
        new URL(DEFAULT_APP_URL).origin,
        `https://${VOICE_HOST}`,
        `wss://${VOICE_HOST}`,
        ...moreConnections(),
      ],
      'object-src': ["'none'"],
      // An embedded PDF doesn't paint under this policy, so its preview is a frame of its own.
      'frame-src': ["'self'", 'blob:'],
      'base-uri': ["'self'"],
      'frame-ancestors': ["'none'"],
      'form-action': ["'none'"],
    }
    return Object.entries(directives)
      .map(([name, sources]) => `${name} ${sources.join(' ')}`)
      .join('; ')
  }
}

const webSocketForm = (origin: string): string => origin.replace(/^http/, 'ws')
