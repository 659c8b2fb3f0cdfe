import { defineComponent, type CSSProperties } from 'vue'

interface Point {
  x: number
  y: number
}

/** The state of dragging, shared by all pop-ups, as only one can be dragged at a time. */
let drag: 'idle' | 'started' | 'moving' = 'idle'

function pointOf({ touches, changedTouches }: TouchEvent): Point {
  const { clientX: x, clientY: y } = touches[0] ?? changedTouches[0]
  return { x, y }
}

/** Limits a position to the window. An element that is larger than the window stays at 0. */
function keepWithin(start: number, size: number, room: number): number {
  return Math.max(0, Math.min(start, room - size))
}

/**
 * Lets the user drag a panel by its title. Bind the three touch handlers to the title, and `qordragStyle` to the panel.
 */
export const dragMixin = defineComponent({
  props: {
    qorDragable: { type: Boolean, default: true },
    /** Moves the panel back when dragging is turned off. */
    qorDragreset: Boolean,
  },
  emits: {
    dragstart: (_event: TouchEvent) => true,
    dragend: (_event: TouchEvent) => true,
  },
  data: () => ({
    /** The selector of the element to drag, which contains the title. If empty, dragging is disabled. */
    qornodename: '',
    qordragStyle: {} as CSSProperties,
    dragged: undefined as DOMRect | undefined,
    /** The distance from the panel's original position. */
    moved: { x: 0, y: 0 } as Point,
    finger: { x: 0, y: 0 } as Point,
  }),
  computed: {
    qordragabled(): boolean {
      return this.qorDragable && this.qornodename !== ''
    },
  },
  watch: {
    qordragabled(isOn: boolean) {
      if (!isOn && this.qorDragreset) this.resetDrag({ transition: 'all 0.3s' })
    },
  },
  methods: {
    resetDrag(style: CSSProperties = {}) {
      this.moved = { x: 0, y: 0 }
      this.qordragStyle = style
    },
    startDrag(event: TouchEvent) {
      if (drag !== 'idle' || !this.qordragabled) return
      drag = 'started'
      this.finger = pointOf(event)
      this.$emit('dragstart', event)
      const title = event.currentTarget as Element
      this.dragged = title.closest(this.qornodename)?.getBoundingClientRect()
    },
    moveDrag(event: TouchEvent) {
      if (drag === 'idle' || !this.qordragabled || !this.dragged) return
      drag = 'moving'
      const { width, height, left, top } = this.dragged
      const { x, y } = pointOf(event)
      this.dragged = new DOMRect(
        keepWithin(left + x - this.finger.x, width, innerWidth),
        keepWithin(top + y - this.finger.y, height, innerHeight),
        width,
        height,
      )
      this.finger = { x, y }
      this.moved = { x: this.moved.x + this.dragged.left - left, y: this.moved.y + this.dragged.top - top }
      this.qordragStyle = { transform: `translate(${this.moved.x}px, ${this.moved.y}px)` }
    },
    endDrag(event: TouchEvent) {
      const isMoved = drag === 'moving' && this.qordragabled
      if (isMoved) this.moveDrag(event)
      drag = 'idle'
      this.dragged = undefined
      if (isMoved) this.$emit('dragend', event)
    },
  },
})
