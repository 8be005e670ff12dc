import { isAntCommand, type NativeAntCommand, type NativeAntUserConfig, type NativeCommand } from '../native/protocol'

/** Remembers which commands must be sent to the native session program again after it has restarted. */
export class SessionMemory {
  #userConfig?: NativeCommand
  #scan?: NativeCommand
  #isAntStarted = false
  #isAntSearching = false
  readonly #antUserConfigs = new Map<string, NativeAntUserConfig>()
  readonly #antOffsets = new Map<string, NativeCommand>()
  /** ANT+ commands that the session program hasn't answered yet, by request number. They are remembered once they have succeeded. */
  readonly #unanswered = new Map<number, NativeAntCommand>()

  /** Called with each command to the session program. ANT+ commands are ignored while the program isn't running, as they fail. */
  note(command: NativeCommand, isRunning: boolean) {
    if (command.type === 'set-user-config') this.#userConfig = command
    else if (command.type === 'start-scan') this.#scan = command
    else if (command.type === 'stop-scan') this.#scan = undefined
    else if (command.type === 'ant-suspend') this.#isAntSearching = false
    else if (isAntCommand(command) && isRunning) this.#unanswered.set(command.requestId, command)
  }

  answered(requestId: number, hasSucceeded: boolean) {
    const command = this.#unanswered.get(requestId)
    this.#unanswered.delete(requestId)
    if (!command || !hasSucceeded) return
    switch (command.type) {
      case 'ant-start':
        this.#isAntStarted = true
        break
      case 'ant-start-search':
      case 'ant-stop-search':
        this.#isAntSearching = command.type === 'ant-start-search'
        break
      case 'ant-set-user-config':
        this.#keepUserConfig(command)
        break
      case 'ant-set-calibration-offset':
        this.#antOffsets.set(command.id, command)
        break
      case 'ant-forget':
        this.#antUserConfigs.delete(command.id)
        this.#antOffsets.delete(command.id)
    }
  }

  /** Forgets commands that weren't answered. Called when the session program has ended. */
  forgetUnanswered() {
    this.#unanswered.clear()
  }

  /** Commands to send to the session program after its restart, in the order in which it needs them. */
  get commands(): NativeCommand[] {
    const bluetooth = [this.#userConfig, this.#scan].filter((command) => command !== undefined)
    if (!this.#isAntStarted) return bluetooth
    const start = { type: 'ant-start' } as const
    const search = this.#isAntSearching ? [{ type: 'ant-start-search' } as const] : []
    const ant = [start, ...this.#antUserConfigs.values(), ...this.#antOffsets.values(), ...search]
    return [...bluetooth, ...ant.map((command) => ({ ...command, requestId: 0 }) as NativeCommand)]
  }

  /** Combines the new wheel size and rider's weight for a device with earlier ones: null means unknown, and keeps the known value. */
  #keepUserConfig({ type, id, wheelCircumferenceMeters, riderWeightKg }: NativeAntUserConfig) {
    const before = this.#antUserConfigs.get(id)
    this.#antUserConfigs.set(id, {
      type,
      id,
      wheelCircumferenceMeters: wheelCircumferenceMeters ?? before?.wheelCircumferenceMeters ?? null,
      riderWeightKg: riderWeightKg ?? before?.riderWeightKg ?? null,
    })
  }
}
