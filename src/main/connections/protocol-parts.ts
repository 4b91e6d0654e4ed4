export { auth, UnauthorizedError } from '@modelcontextprotocol/sdk/client/auth.js'
export { Client } from '@modelcontextprotocol/sdk/client/index.js'
export { SSEClientTransport, SseError } from '@modelcontextprotocol/sdk/client/sse.js'
export {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from '@modelcontextprotocol/sdk/client/streamableHttp.js'
export { OAuthError } from '@modelcontextprotocol/sdk/server/auth/errors.js'
export {
  McpError,
  ResultSchema,
  ToolListChangedNotificationSchema,
} from '@modelcontextprotocol/sdk/types.js'
