export interface HeadsetWorkspace {
  openOvCordaWorkspace(modelKey?: string, skin?: string): Promise<boolean>;
  /** Opens what the person picked in the chooser. */
  connectSelectedOvCorda(device: HIDDevice): Promise<boolean>;
}
