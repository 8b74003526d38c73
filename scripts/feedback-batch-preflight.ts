import { preflightStep } from '../src/lib/companyShape/steps/preflight/preflight'
import { runStepScript } from './lib/stepScript'

runStepScript(preflightStep)
