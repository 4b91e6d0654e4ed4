import { useState } from 'react'
import { useApp } from '../app/store.ts'
import type { Search } from './list/find-meetings.ts'
import { MeetingsList } from './list/meetings-list.tsx'
import { MeetingDetail } from './page/meeting-detail.tsx'

export function Meetings() {
  const id = useApp((app) => app.selectedMeetingId)
  // Kept here, so that the user comes back from a meeting to the search that has found it.
  const [search, setSearch] = useState<Search>({ kind: 'all', query: '' })
  return id ? <MeetingDetail id={id} /> : <MeetingsList search={search} onSearch={setSearch} />
}
