import { BarChart, LineChart, PieChart } from 'echarts/charts'
import { DataZoomInsideComponent, GridComponent, TooltipComponent } from 'echarts/components'
import { use } from 'echarts/core'
import { CanvasRenderer } from 'echarts/renderers'

// Only these parts of the library are loaded.
use([BarChart, LineChart, PieChart, DataZoomInsideComponent, GridComponent, TooltipComponent, CanvasRenderer])

export { init } from 'echarts/core'
