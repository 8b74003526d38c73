/** Verifies a person's approval of one lane and writes its execution plan. */
import { laneExecutionPlanStep } from '../src/lib/companyShape/steps/executionPlan/laneExecutionPlan'
import { runStepScript } from './lib/stepScript'

runStepScript(laneExecutionPlanStep)
