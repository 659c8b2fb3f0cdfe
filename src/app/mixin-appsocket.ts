import type { Open } from '@/store'

export interface SocketDispatch {
  /** Takes over what comes in on the socket; called on every `socketOpen`. */
  _onMessage(): void
  /** Whether a connection is there: its id, or a member's list of connections; false when not. */
  checkOnline(clientid?: string): Promise<string | string[] | false>
  /** Files a notice of the school and tells the member of it. */
  _getNoticeMessage(notice: Open): void
  /** A place for what a note needs beyond other messages. */
  _getNoteMessage(message: Open, id?: string): void
}

declare module './app' {
  interface App extends SocketDispatch {}
}
