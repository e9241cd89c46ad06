/** The key with which the merchant's own programs read the enterprise's messages. The secret comes only when asked for. */
export type ApiKey = { app_key: string; version: number; secret_key?: string }
export type ApiKeys = { items: ApiKey[] }
