import { waitStableStep } from '../src/lib/companyShape/steps/waitStable'
import { runStepScript } from './lib/stepScript'

runStepScript(waitStableStep)
