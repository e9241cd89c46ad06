/** How conversations are run: the console's settings, each with a version of its own. */

export type Thresholds = { first_response_seconds: number; subsequent_response_seconds: number }
export type Exclusions = { text_list: string[]; regex_list: string[] }
export type ConversationSetting<Data> = { version: number; data: Data }
