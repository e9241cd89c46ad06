export { PublicTaskList, type PublicTaskListProps } from './public-task-list.tsx'
export { StaffTaskTab, type StaffTaskTabProps } from './staff-task-tab.tsx'
