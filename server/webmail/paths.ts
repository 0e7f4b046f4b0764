export const CLIENT = "/ferrow";
export const API = `${CLIENT}/api`;
