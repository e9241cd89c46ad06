/** The space that the account's materials take in the cloud. */
export type StorageUsage = {
  used_bytes: number
  /** The space is nearly full. */
  warning: boolean
  last_auto_cleanup_at?: number | null
  auto_cleanup_count_7d?: number
}

/** What the account is in the partner programme. */
export type ReferralSummary = { profile: { user_id: string; name?: string; role_label?: string } }
