/**
 * Types validateBytes with its options and messages, so that TypeScript code can import the
 * validator.
 */
declare module "gltf-validator" {
  /** Severity 0 is an error. */
  interface Message {
    severity: 0 | 1 | 2 | 3;
    code: string;
    message: string;
    pointer?: string;
  }
  export function validateBytes(
    file: Uint8Array,
    options?: { maxIssues?: number; ignoredIssues?: string[] },
  ): Promise<{ issues: { messages: Message[] } }>;
}
