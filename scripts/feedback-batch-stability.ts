import { stabilityStep } from '../src/lib/companyShape/steps/stability'
import { runStepScript } from './lib/stepScript'

runStepScript(stabilityStep)
