/** Libraries that rarely change. The build puts them into a separate file, which browsers can keep after an update. */
export { createApp } from 'vue'
