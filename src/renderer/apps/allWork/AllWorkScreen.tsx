import { usePlace } from '../../frame'
import { TeamWorkList } from '../../members/work/AllWork'

export const AllWorkScreen = () => <TeamWorkList projectId={usePlace(place => place.projectId)} />
