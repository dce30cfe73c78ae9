export interface LayoutSelect {
  syncLayoutSelect(): void;
  setLayoutSelectOpen(open: boolean): void;
}
