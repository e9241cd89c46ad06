const allMenus: readonly string[] = [
  ...['automation', 'channels', 'conversation_settings', 'open_platform', 'team', 'materials', 'customers'],
  ...['comments_xiaohongshu', 'comments_wx_video', 'knowledge', 'reports', 'seat_statistics'],
]

/** What the console shows; an order changes it for everybody. */
export const createAccess = () => ({ level: 'internal_test', menus: allMenus })

export type Access = ReturnType<typeof createAccess>
