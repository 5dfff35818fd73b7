import { createApp } from 'vue'
import './styles/tokens.css'
import './styles/base.css'
import App from './App.vue'
import { afterStart, firstTexts, startApp } from './appController'
import { watchErrors } from './core/errorReporter'
import { router } from './core/router'

const app = createApp(App)
watchErrors(app)
startApp()
app.use(router)
firstTexts().then(() => {
  app.mount('#app')
  afterStart()
})
