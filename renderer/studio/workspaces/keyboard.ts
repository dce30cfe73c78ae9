/** Pages of connected keyboards, and the way there for those that aren't connected yet. */
export interface KeyboardWorkspaces {
  /** Shows the keyboard that is on screen or connected. */
  showStudioWorkspace(message?: string): Promise<boolean>;
  openHeKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
  openMechanicalKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
}
