/** Lists the proof that the merged batch still lacks. */
import { postMergeProofInventoryStep } from '../src/lib/companyShape/steps/proofInventory/postMergeProofInventory'
import { runStepScript } from './lib/stepScript'

runStepScript(postMergeProofInventoryStep)
