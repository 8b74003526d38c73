import type { CloudBinding } from '../../types'

/** Where the routes of a business's cloud workspace begin. */
export const workspaceRoute = ({ businessId, workspaceId }: CloudBinding): string =>
  `/api/business/${encodeURIComponent(businessId)}/workspaces/${encodeURIComponent(workspaceId)}`
