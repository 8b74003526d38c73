/** The person is asked once for each app and turn. Only "Always allow" outlives the turn. */
import { type AppName, listedIn } from './app'
import { needsAlwaysAllow } from './appRules'

export type ConsentAnswer = 'once' | 'always' | 'deny'

export interface ConsentQuestion extends AppName {
  requiresAlways: boolean
}

export type Consent = (app: AppName) => Promise<{ answer: ConsentAnswer; asked: boolean }>

export interface ConsentNeeds {
  ask(question: ConsentQuestion): Promise<ConsentAnswer>
  alwaysAllowedApps(): readonly AppName[]
  allowAlways(app: AppName): Promise<unknown>
}

export function createTurnConsent({ ask, alwaysAllowedApps, allowAlways }: ConsentNeeds): Consent {
  const onceApps: AppName[] = []
  const deniedApps: AppName[] = []

  return async app => {
    const { name, bundleId } = app
    const requiresAlways = needsAlwaysAllow(app)
    if (listedIn(alwaysAllowedApps(), app)) return { answer: 'always', asked: false }
    if (!requiresAlways && listedIn(onceApps, app)) return { answer: 'once', asked: false }
    if (listedIn(deniedApps, app)) return { answer: 'deny', asked: false }

    const given = await ask({ name, bundleId, requiresAlways }).catch(() => 'deny' as const)
    const answer = given === 'once' && requiresAlways ? 'deny' : given
    if (answer === 'always') await allowAlways({ name, bundleId })
    else (answer === 'once' ? onceApps : deniedApps).push(app)
    return { answer, asked: true }
  }
}
