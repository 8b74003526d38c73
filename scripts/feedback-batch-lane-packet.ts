import { lanePacketStep } from '../src/lib/companyShape/steps/lanePacket/lanePacket'
import { runStepScript } from './lib/stepScript'

runStepScript(lanePacketStep)
