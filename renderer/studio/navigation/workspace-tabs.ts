export interface WorkspaceTabs {
  setTab(tab: string): void;
}
