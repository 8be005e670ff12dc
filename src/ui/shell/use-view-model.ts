import { type ComponentType, createContext, createElement, use, useEffect, useState } from 'react'
import { getContainer, newContainer, type Service, type Services, type Token } from '../../core/services'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'

/**
 * Services of the surrounding screen, with those of the window as fallback. Undefined outside of such screens, where only the window's are
 * used.
 */
export const ServicesContext = createContext<Services | undefined>(undefined)

export const useServices = () => use(ServicesContext) ?? getContainer()

export const useService = <T>(token: Token<T>): T => useServices().get(token)

/** Gives a screen its own service container, which is disposed when the screen is unmounted. */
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

/** `isLoading` is true until `init` has completed. It stays true if `init` fails. */
type Used<T> = T extends Initialized ? [viewModel: T, isLoading: boolean] : T

/**
 * Returns the screen's view model, created by the first component that asks for it: `useViewModel(one(HelpViewModel, [HelpTexts]),
 * topic)`. `init` receives the arguments of the first render. `dispose` is called when that component is unmounted.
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
