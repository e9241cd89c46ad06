const KIB = 1024
const MIB = 1024 * KIB

/** Most bytes in one frame. */
export const CHUNK = 48 * KIB
/** The longest frame, in UTF-16 units. */
export const LONGEST_MESSAGE = 70 * KIB
/** The largest body of a request, and of its answer. */
export const MAX_BODY = 32 * MIB
export const MAX_OUTPUT = 64 * MIB
/** The largest whole message of a channel. */
export const MAX_FRAME = 16 * MIB
/** Of one connection: its channels, its requests, and both together. One more ends the connection. */
export const MAX_CHANNELS = 4
export const MAX_REQUESTS = 8
export const MAX_UNDER_WAY = 12
/** Pieces that may wait in one channel. */
export const MAX_QUEUED_CHUNKS = 8
/** Unsent bytes that a socket may hold before its senders wait. */
export const MAX_UNSENT = MAX_QUEUED_CHUNKS * CHUNK
/** The longest pause while a request's body arrives. */
export const UPLOAD_IDLE_MS = 30_000

export const MAX_PATH = 4096
export const MAX_CONTENT_TYPE = 150

/** The only place that a channel leads to. */
export const CHANNEL_PATH = '/api/remote.mux'
/** Another desktop of the account has taken over, or the cloud has ended this connection for good. */
export const REPLACED = 4001
