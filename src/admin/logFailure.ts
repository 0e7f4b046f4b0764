/** For a promise's `catch`: tells the developer console, and fails on. */
export const logFailure = (diagnostic: string) => (error: unknown) => {
  console.error(diagnostic, error);
  throw error;
};
