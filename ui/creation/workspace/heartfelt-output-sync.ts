/** The place where a finished heartfelt video is handed to the workflow; there are no such videos yet. */
export function useHeartfeltOutputSync(): void {}
