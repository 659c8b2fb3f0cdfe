import type { Listener } from './events'

// Templates are checked for unknown properties and events. These few may be given to any component without being
// declared by it: they fall through to its root element.
declare module 'vue' {
  interface ComponentCustomProps {
    id?: unknown
    role?: unknown
    tabindex?: unknown
    inert?: boolean
    onClick?: Listener
    onTouchstart?: Listener
    onTouchmove?: Listener
    onTouchend?: Listener
    onTouchcancel?: Listener
    onTransitionend?: Listener
  }
}
