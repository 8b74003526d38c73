import { laneIntegrationStep } from '../src/lib/companyShape/steps/laneIntegration/laneIntegration'
import { runStepScript } from './lib/stepScript'

runStepScript(laneIntegrationStep)
