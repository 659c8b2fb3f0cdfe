/*
 * Mounts two charts on a page and collects what they report in one array. That array is put on
 * `window`, where a browser test can read it after clicking.
 */
import { createApp, h } from 'vue'
import QorChart from './qor-chart.vue'

// A ring of two halves and columns in three places, for tests in a browser.
const told: unknown[] = []
const listeners = {
  onClick: (place: unknown) => told.push(place),
  // Labels are recorded as plain text, so they can be told apart from the places that `onClick`
  // records.
  onLabelclick: ({ text }: { text: string }) => told.push(text),
}

createApp({
  render: () => [
    h(QorChart, {
      ...listeners,
      type: 'ring',
      data: {
        series: [
          {
            data: [
              { name: '右', value: 5 },
              { name: '左', value: 5 },
            ],
          },
        ],
      },
    }),
    h(QorChart, {
      ...listeners,
      type: 'column',
      data: { categories: ['第一次考试', '第二次考试', '第三次考试'], series: [{ data: [3, 0, 5] }] },
    }),
  ],
}).mount(document.body.appendChild(document.createElement('main')))

Object.assign(window, { told })
