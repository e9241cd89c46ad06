import { useState } from 'react'
import { Dialog, DialogContent, DialogTitle, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { useVideoAvatarUpload, VideoAvatarForm } from './video-avatar-form.tsx'
import { VideoAvatarList } from './video-avatar-list.tsx'
import './assets.css'

type VideoAvatarDialogProps = { open: boolean; onOpenChange(open: boolean): void }

/** Where the user's filmed avatars are uploaded, found and deleted. */
export function VideoAvatarDialog({ open, onOpenChange }: VideoAvatarDialogProps) {
  const [tab, setTab] = useState('upload')
  // What was filled in stays when the dialog is closed.
  const [search, setSearch] = useState('')
  const upload = useVideoAvatarUpload(isPair => {
    setTab('list')
    if (isPair) onOpenChange(false)
  })
  return (
    <Dialog open={open} onOpenChange={next => upload.uploading || onOpenChange(next)}>
      <DialogContent className="avatar-manager" aria-describedby={undefined}>
        <DialogTitle>视频素材管理</DialogTitle>
        <Tabs className="views" value={tab} onValueChange={setTab}>
          <TabList>
            <Tab value="upload">上传视频</Tab>
            <Tab value="list" disabled={upload.uploading}>
              视频列表
            </Tab>
          </TabList>
          <TabPanel value="upload">
            <VideoAvatarForm {...upload} />
          </TabPanel>
          <TabPanel value="list">
            <VideoAvatarList search={search} onSearch={setSearch} />
          </TabPanel>
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}
