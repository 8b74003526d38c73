import { approvalHandoffStep } from '../src/lib/companyShape/steps/approvalHandoff'
import { runStepScript } from './lib/stepScript'

runStepScript(approvalHandoffStep)
