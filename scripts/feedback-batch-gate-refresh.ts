import { gateRefreshStep } from '../src/lib/companyShape/steps/gateRefresh'
import { runStepScript } from './lib/stepScript'

runStepScript(gateRefreshStep)
