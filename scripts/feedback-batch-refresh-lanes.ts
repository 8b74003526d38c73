import { refreshLanesStep } from '../src/lib/companyShape/steps/refreshLanes/refreshLanes'
import { runStepScript } from './lib/stepScript'

runStepScript(refreshLanesStep)
