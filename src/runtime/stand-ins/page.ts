// Only engines that lack one of these load this file: `index.html` decides.
import 'wicg-inert'
import './language'

// Up to iOS 15.3 a long address would run out of its card.
if (!CSS.supports('overflow-wrap', 'anywhere')) document.body.style.overflowWrap = 'break-word'
