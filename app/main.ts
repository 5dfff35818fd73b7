import { createApp } from 'vue'
import './styles/tokens.css'
import './styles/base.css'
import App from './App.vue'
import { afterStart, startApp } from './appController'
import { watchErrors } from './core/http/errorReporter'
import { router } from './core/navigation/router'
import { firstTexts } from './language'

const app = createApp(App)
watchErrors(app)
startApp()
app.use(router)
firstTexts().then(() => app.mount('#app')).then(afterStart)
