import { type ComponentType, createContext, createElement, use, useEffect, useState } from 'react'
import { getContainer, newContainer, type Service, type Services, type Token } from '../../core/services'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'

/**
 * React context with the service container of the surrounding screen, which falls back to that of the window. Undefined where no screen has
 * its own; the window's container is used there.
 */
export const ServicesContext = createContext<Services | undefined>(undefined)

export const useServices = () => use(ServicesContext) ?? getContainer()

export const useService = <T>(token: Token<T>): T => useServices().get(token)

/** Higher-order component that gives a screen its own service container, which is disposed when the screen is unmounted. */
export function withScopedContainer<Props extends object>(Screen: ComponentType<Props>): ComponentType<Props> {
  return function ScreenWithServices(props: Props) {
    const outer = useServices()
    const [services] = useState(() => newContainer(outer))
    useEffect(() => () => void services.unbindAll(), [services])
    return createElement(ServicesContext, { value: services }, createElement(Screen, props))
  }
}

interface Initialized {
  init(...args: any[]): unknown
}

type InitArguments<T> = T extends Initialized ? Parameters<T['init']> : []

/** What `useViewModel` returns. `isLoading` is true until the view model's `init` has completed, and stays true if `init` fails. */
type Used<T> = T extends Initialized ? [viewModel: T, isLoading: boolean] : T

/**
 * Returns the screen's view model, such as `useViewModel(one(HelpViewModel, [HelpTexts]), topic)`. The first component that asks for it
 * creates it, and disposes it when unmounted. `init` receives the arguments of the first render.
 */
export function useViewModel<T extends object>(service: Service<T>, ...args: InitArguments<T>): Used<T> {
  const { logger } = use(ScreenServicesContext)
  const services = useServices()
  const [viewModel] = useState<T & Partial<Initialized & { dispose(): void }>>(() => {
    if (!services.isCurrentBound(service.token)) service.bind(services)
    return services.get(service.token) as T
  })
  const [isLoading, setLoading] = useState(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: others have to wait for another screen.
  useEffect(() => {
    const start = performance.now()
    const tell = (what: string) => console.log(`Time to ${what}: ${viewModel.constructor.name} -${Math.round(performance.now() - start)}`)
    const begin = async () => {
      await viewModel.init?.(...args)
      setLoading(false)
      tell(viewModel.init ? 'init' : 'construct')
    }
    begin().catch((error) => logger('ViewModels').logWithIndexing(`${viewModel.constructor.name} can't begin:`, error))
    return () => viewModel.dispose?.()
  }, [])
  return (viewModel.init ? [viewModel, isLoading] : viewModel) as Used<T>
}
