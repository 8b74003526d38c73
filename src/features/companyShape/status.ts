import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import { SCHEMA, unavailableStatus } from '../../lib/companyShape/unavailableStatus'
import type { CompanyShapeStatus } from '../../types'

export interface CompanyShapeNeeds {
  bridge: MainBridge
  safeProjectPathAsync(path: unknown): Promise<string | null>
  buildCompanyShapeStatus(projectRoot: string): Promise<CompanyShapeStatus>
}

export function companyShapeFeature({
  bridge,
  safeProjectPathAsync,
  buildCompanyShapeStatus,
}: CompanyShapeNeeds) {
  bridge.handle('getCompanyShapeStatus', async request => {
    try {
      const root = await safeProjectPathAsync(request?.projectPath)
      return root ? await buildCompanyShapeStatus(root) : { schema: SCHEMA, error: 'invalid project' }
    } catch (error) {
      return unavailableStatus(messageOf(error, String(error)))
    }
  })
}
