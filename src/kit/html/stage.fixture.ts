import { createApp, h, ref } from 'vue'
import QorHtml from './qor-html.vue'

// A page with a text on it and a button below, for tests in a browser.
const content = ref('')
const told: unknown[] = []

createApp({
  render: () => [
    h(QorHtml, {
      content: content.value,
      copyLink: false,
      preview: false,
      onLinktap: (link: unknown) => told.push(link),
      onImgtap: (picture: unknown) => told.push(picture),
    }),
    h('button', { id: 'own' }, 'own'),
  ],
}).mount(document.body.appendChild(document.createElement('main')))

Object.assign(window, {
  stage: {
    told,
    show: (html: string) => {
      content.value = html
    },
  },
})
