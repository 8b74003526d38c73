import { companyShapeFeature } from '../features/companyShape/status'
import type { Areas } from '.'

export function assembleCompanyShape({ projects, security }: Areas): void {
  companyShapeFeature({
    bridge: security.bridge,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    buildCompanyShapeStatus: async root =>
      (await import('../lib/companyShape/packet/buildStatus')).buildCompanyShapeStatus(root),
  })
}
