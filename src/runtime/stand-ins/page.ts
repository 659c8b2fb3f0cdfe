// `index.html` loads this file only in browsers that lack one of these features.
import 'wicg-inert'
import './language'

// Up to iOS 15.3, long addresses would otherwise overflow their card.
if (!CSS.supports('overflow-wrap', 'anywhere')) document.body.style.overflowWrap = 'break-word'
