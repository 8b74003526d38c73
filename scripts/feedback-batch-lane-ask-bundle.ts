/** Refreshes the lanes' proof and prints how to approve, hold or stop one of them. */
import { laneAskBundleStep } from '../src/lib/companyShape/steps/laneAskBundle'
import { runStepScript } from './lib/stepScript'

runStepScript(laneAskBundleStep)
