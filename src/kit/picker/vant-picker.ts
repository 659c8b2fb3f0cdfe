import 'vant/es/style/base.css'
import 'vant/es/picker/index.css'

export { Picker as default } from 'vant/es/picker'
