/**
 * What holds for a member without a limit of its own: it may use so much a day in money and credits. What an engine does
 * on the person's own subscription is no bill, so the general limit doesn't count it. Pages read this, too.
 */
import { ENGINES } from '../../engines/engineFacts'

export const GENERAL_LIMIT_USD = 5

/** What the person calls it; nothing for an engine that bills its work. */
export const subscriptionOf = (engine: string): string | undefined =>
  ENGINES.find(({ id, hasSubscription }) => hasSubscription && id === engine.replace(/-acp$/, ''))?.name
