/** In the order of the settings. */
export const INTEGRATION_IDS = [
  'gmail',
  'google-calendar',
  'google-drive',
  'github',
  'linear',
  'slack',
  'notion',
  'hubspot',
  'imessage',
] as const

export type IntegrationId = (typeof INTEGRATION_IDS)[number]

export const integrationIdOf = (given: unknown): IntegrationId | undefined =>
  INTEGRATION_IDS.find(id => id === String(given).trim())

/** These services act for the business of the window's project, inside the session guard. */
export const isGoogleScoped = (id: IntegrationId) => id === 'gmail' || id.startsWith('google-')

/** The service's name in the backend's status. */
export const statusKeyOf = (id: IntegrationId) => id.replaceAll('-', '_')
