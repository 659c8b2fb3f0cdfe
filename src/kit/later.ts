import { defineAsyncComponent, type Component } from 'vue'

/**
 * A part that a screen opens without. Its owner calls `fetch` once it is there, so that a dead spot finds the part in
 * place: `components: { Toolbar: toolbar.component }, mounted: toolbar.fetch`.
 */
export function later<Part extends Component>(load: () => Promise<{ default: Part }>) {
  return {
    component: defineAsyncComponent(load),
    fetch: () => void load().catch(() => undefined),
  }
}
