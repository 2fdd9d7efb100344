// What somebody has answered to an invitation.
export const ACCEPTED = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M16 9l-5.5 5.5L8 12";
export const UNDECIDED = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M9 9.500a3 2.500 0 0 1 6 0c0 2-2 2-3 3.500M12 17h.01";
export const REFUSED = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M15 9l-6 6M9 9l6 6";
