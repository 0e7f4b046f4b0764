import { Capacitor, type PluginListenerHandle } from "@capacitor/core";

export type { PluginListenerHandle };

/** The mobile shell's plugin registry; every use of it goes through here. It brings "SystemBars" itself. */
export const nativePlugins = {
  isNativePlatform: () => Capacitor.isNativePlatform(),
  /** Creates the handle of a plugin. Its calls fail where the shell does not have the plugin. */
  register: <Plugin>(name: string) => Capacitor.registerPlugin<Plugin>(name),
  /** True inside the mobile shell when it has the plugin. */
  isAvailable: (name: string) => Capacitor.isNativePlatform() && Capacitor.isPluginAvailable(name),
};
