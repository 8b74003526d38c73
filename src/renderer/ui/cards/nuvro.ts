/** The cards that show the typical moments of work with an agent. Each takes plain data and reports what the person does. */
import { AgentChat } from './AgentChat'
import { ApprovalCheckpoint } from './ApprovalCheckpoint'
import { ChangeReview } from './ChangeReview'
import { CodeArtifact } from './CodeArtifact'
import { CommandSearch } from './CommandSearch'
import { ConnectionRows } from './ConnectionRows'
import { ContextCards } from './ContextCards'
import { EmptyStart } from './EmptyStart'
import { FailureNotice } from './FailureNotice'
import { InsightCard } from './InsightCard'
import { LoadingActivity } from './LoadingActivity'
import { LongWait } from './LongWait'
import { OptionCompare } from './OptionCompare'
import { PromptComposer } from './PromptComposer'
import { PropertyInspector } from './PropertyInspector'
import { QuickCapture } from './QuickCapture'
import { Recommendation } from './Recommendation'
import { RecordsTable } from './RecordsTable'
import { SelectionActions } from './SelectionActions'
import { StatusFilter } from './StatusFilter'
import { StreamingResponse } from './StreamingResponse'
import { TaskRows } from './TaskRows'
import { ThinkingTrace } from './ThinkingTrace'
import { ToolReceipts } from './ToolReceipts'
import { UndoBar } from './UndoBar'
import { WorkspaceNav } from './WorkspaceNav'

/** In the order in which a gallery shows them: `<nuvro.taskRows tasks={tasks} />`. */
export const nuvro = {
  connectionRows: ConnectionRows,
  loadingActivity: LoadingActivity,
  thinkingTrace: ThinkingTrace,
  streamingResponse: StreamingResponse,
  approvalCheckpoint: ApprovalCheckpoint,
  toolReceipts: ToolReceipts,
  taskRows: TaskRows,
  agentChat: AgentChat,
  promptComposer: PromptComposer,
  recommendation: Recommendation,
  contextCards: ContextCards,
  changeReview: ChangeReview,
  recordsTable: RecordsTable,
  statusFilter: StatusFilter,
  workspaceNav: WorkspaceNav,
  commandSearch: CommandSearch,
  insightCard: InsightCard,
  codeArtifact: CodeArtifact,
  propertyInspector: PropertyInspector,
  selectionActions: SelectionActions,
  failureNotice: FailureNotice,
  emptyStart: EmptyStart,
  longWait: LongWait,
  quickCapture: QuickCapture,
  undoBar: UndoBar,
  optionCompare: OptionCompare,
}
