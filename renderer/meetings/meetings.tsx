import { useApp } from '../app/store.ts'
import { MeetingsList } from './list/meetings-list.tsx'
import { MeetingDetail } from './page/meeting-detail.tsx'

export function Meetings() {
  const id = useApp((app) => app.selectedMeetingId)
  return id ? <MeetingDetail id={id} /> : <MeetingsList />
}
