import { createRoot } from 'react-dom/client'
import '../ui/page.css'
import { App } from './router.tsx'

// The boundary that catches a failure writes the one line about it; the library's own would stand beside it.
createRoot(document.getElementById('root')!, { onCaughtError: () => {} }).render(<App />)
