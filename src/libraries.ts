/** What an update of the app leaves alone. The build makes a file of it, which browsers keep. */
export { createApp } from 'vue'
